#include "bench/lumbra/core/Benchmarks.h"

#include "bench/support/Comparison.h"
#include "lumbra/core/objects/Collections.h"
#include "lumbra/core/objects/JSONSerializer.h"

class TRememberedFile : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(QString FileName MEMBER FileName)
    Q_PROPERTY(QString Alias MEMBER Alias)
    Q_PROPERTY(int Width MEMBER Width)
    Q_PROPERTY(bool ReadOnly MEMBER ReadOnly)
    Q_PROPERTY(double Zoom MEMBER Zoom)
public:
    Q_INVOKABLE TRememberedFile() = default;

    QString FileName;
    QString Alias;
    int Width = 0;
    bool ReadOnly = false;
    double Zoom = 0;
};

class TRememberedFiles : public TZentObjectList<TRememberedFile> {
    Q_OBJECT
};

namespace {

TJSONValue Envelope(const char* type, TJSONValue content, TJSONAllocator& allocator)
{
    TJSONValue envelope(rapidjson::kObjectType);
    envelope.AddMember("Type", rapidjson::StringRef(type), allocator);
    envelope.AddMember("Value", content, allocator);
    return envelope;
}

/// The same text from a loop that knows the class.
QString WriteByHand(const TRememberedFiles& files)
{
    TJSONAllocator allocator;
    TJSONValue items(rapidjson::kArrayType);
    for (const TRememberedFile* file : files) {
        TJSONValue content(rapidjson::kObjectType);
        content.AddMember("FileName", StringToJSON(file->FileName, allocator), allocator);
        content.AddMember("Alias", StringToJSON(file->Alias, allocator), allocator);
        content.AddMember("Width", file->Width, allocator);
        content.AddMember("ReadOnly", file->ReadOnly, allocator);
        content.AddMember("Zoom", file->Zoom, allocator);
        items.PushBack(Envelope("TRememberedFile", std::move(content), allocator), allocator);
    }
    TJSONValue content(rapidjson::kObjectType);
    content.AddMember("Items", items, allocator);
    return QString::fromLatin1(JSONToText(Envelope("TRememberedFiles", std::move(content), allocator)));
}

void ReadByHand(const QString& text, TRememberedFiles& files)
{
    const TJSONDocument document = ParseJSON(text.toUtf8()).value();
    for (const TJSONValue& item : document["Value"]["Items"].GetArray()) {
        const TJSONValue& content = item["Value"];
        auto file = std::make_unique<TRememberedFile>();
        file->FileName = JSONToString(content["FileName"]);
        file->Alias = JSONToString(content["Alias"]);
        file->Width = content["Width"].GetInt();
        file->ReadOnly = content["ReadOnly"].GetBool();
        file->Zoom = content["Zoom"].GetDouble();
        files.Add(std::move(file));
    }
}

} // namespace

void BenchmarkJSON()
{
    RegisterClass<TRememberedFile>();
    TRememberedFiles files;
    for (int i = 0; i < ScaledSize(10'000); ++i) {
        TRememberedFile* file = files.Add(std::make_unique<TRememberedFile>());
        file->FileName = QString("/home/anna/data/orders-%1.db").arg(i);
        file->Alias = QString("orders %1").arg(i);
        file->Width = i;
        file->ReadOnly = i % 2 == 0;
        file->Zoom = i / 7.0;
    }
    const QString text = ObjectToJSON(&files);
    Assert(text == WriteByHand(files), "Both sides must write the same text");

    Compare({.Name = "JSON: write 10,000 objects / hand-written loop",
             .Ours = [&] { KeepResult(ObjectToJSON(&files)); },
             .Reference = [&] { KeepResult(WriteByHand(files)); }});
    Compare({.Name = "JSON: read 10,000 objects / hand-written loop",
             .Ours = [&] { JSONToObject(text, &files); },
             .Reference = [&] { ReadByHand(text, files); },
             .Prepare = [&] { files.Clear(); }});
}

#include "JSONBenchmark.moc"
