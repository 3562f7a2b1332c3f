#include "lumbra/sql/Splitter.h"
#include "lumbra/sql/Tokenizer.h"
#include "platform/rtl/Exceptions.h"

namespace {

QString WithoutBlanksAndComments(QStringView sql)
{
    QString tokens;
    for (TTokenScanner scanner(sql); const auto token = scanner.Next();)
        tokens += token->Text;
    return tokens;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size)
{
    const QString sql = QString::fromUtf8(data, static_cast<qsizetype>(size));
    const QStringList fast = FastSplitSQL(sql).ToStringList();
    const QStringList safe = SafeSplitSQL(sql).ToStringList();
    Assert(fast.join(QString()) == sql, "The pieces don't add up to the text");
    Assert(WithoutBlanksAndComments(safe.join(QString())) == WithoutBlanksAndComments(sql), "Tokens were lost");

    const QStringList chosen = SplitSQL(sql).ToStringList();
    Assert(chosen == fast || chosen == safe, "The cache answered another text's statements");
    return 0;
}
