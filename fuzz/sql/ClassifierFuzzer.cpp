#include "lumbra/sql/Classifier.h"
#include "platform/rtl/Exceptions.h"

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size)
{
    const Classifier::TSQLParser parser(QString::fromUtf8(data, static_cast<qsizetype>(size)));
    qsizetype firstFree = 1;
    for (const Classifier::TSQLToken& token : parser.Tokens()) {
        Assert(token.StartPos >= firstFree && token.Size > 0, "Tokens overlap or are empty");
        firstFree = token.StartPos + token.Size;
    }
    Assert(firstFree <= parser.GetText().size() + 1, "A token reaches past the text");
    return 0;
}
