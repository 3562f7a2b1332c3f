#pragma once

#include "platform/rtl/Method.h"

#include <QStringList>

/// Lines of text that can be observed and published as a property. Beside each line stand an object
/// and a number; a line may be a "name=value" pair. Look-ups ignore case.
/// Where none of this is needed, use QStringList. A bad index raises EListError.
class TStringList : public TObject {
    Q_OBJECT
public:
    Q_INVOKABLE TStringList() = default;
    explicit TStringList(const QStringList& lines) { SetLines(lines); }
    ~TStringList() override;

    /// Fires after every change; inside BeginUpdate and EndUpdate once, at the end, if anything changed.
    TNotifyEvent OnChange;
    void BeginUpdate() { ++FUpdateDepth; }
    void EndUpdate();

    int Count() const { return int(FLines.size()); }
    bool IsEmpty() const { return FLines.isEmpty(); }
    QString Get(int index) const;
    void Put(int index, const QString& line);
    const QStringList& Lines() const { return FLines; }
    void SetLines(const QStringList& lines);

    /// The line's index. A sorted list puts the line in its place, or answers with the equal one it has.
    int Add(const QString& line);
    /// An owning list frees the object at once when its line is ignored as a duplicate.
    int AddObject(const QString& line, QObject* object);
    void AddStrings(const QStringList& lines);
    void Insert(int index, const QString& line);
    void Delete(int index);
    void Clear();
    /// Takes the lines and numbers; the objects too, unless this list would own them.
    void Assign(const TStringList& source);
    /// -1 when the line is not there.
    int IndexOf(const QString& line) const;

    QObject* GetObject(int index) const;
    void SetObject(int index, QObject* object);
    qint64 GetNumber(int index) const;
    void SetNumber(int index, qint64 number);
    bool GetOwnsObjects() const { return FOwnsObjects; }
    void SetOwnsObjects(bool value) { FOwnsObjects = value; }

    /// CR LF follows every line. Setting splits at CR LF, LF and CR.
    QString GetText() const;
    void SetText(const QString& text);
    /// Lines joined by commas; those with a comma or a double quote stand in double quotes.
    QString GetCommaText() const;
    void SetCommaText(const QString& text);

    /// Name and value are empty for a line without "=".
    QString GetName(int index) const;
    int IndexOfName(const QString& name) const;
    QString GetValue(const QString& name) const;
    /// An empty value removes the line.
    void SetValue(const QString& name, const QString& value);

    void SetSorted(bool value);
    void Sort();

private:
    struct TAttachment {
        QObject* Object = nullptr;
        qint64 Number = 0;
    };

    int LowerBound(const QString& line) const;
    int AddLine(const QString& line, TAttachment attachment);
    void InsertLine(int index, const QString& line, TAttachment attachment);
    void Release(QObject* object) const;
    void CheckUnsorted() const;
    void Update(const std::function<void()>& changes);
    void Changed();

    QStringList FLines;
    QList<TAttachment> FAttachments;
    int FUpdateDepth = 0;
    bool FChangePending = false;
    bool FSorted = false;
    bool FOwnsObjects = false;
};

/// The lines of a text with any line breaks; a break at the very end begins no further line.
QStringList SplitLines(QStringView text);
