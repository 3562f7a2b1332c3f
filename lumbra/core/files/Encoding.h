#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QString>

#include <memory>
#include <optional>

class QIODevice;

/// How a text is turned into bytes: a character set, and whether a file begins with its byte-order mark.
/// A plain value, usable on any thread.
class TEncoding {
public:
    /// The Unicode encodings come with their mark; see WithoutMark.
    static TEncoding UTF8();
    static TEncoding UTF16LE();
    static TEncoding UTF16BE();
    /// Gives back every byte that it read, which makes it the safe guess for unknown text.
    static TEncoding Windows1252();
    /// By IANA name, without a mark; nothing when this system cannot convert it.
    static std::optional<TEncoding> FromName(const QByteArray& name);

    QByteArray GetName() const { return FName; }
    bool IsUnicode() const { return FName.startsWith("UTF-"); }
    bool HasMark() const { return FHasMark; }
    /// Character sets other than Unicode have no mark and stay as they are.
    TEncoding WithMark() const;
    TEncoding WithoutMark() const;
    /// The bytes that a file begins with: empty without a mark.
    QByteArray GetPreamble() const;

    /// Neither conversion adds or removes a mark. What cannot be converted becomes a replacement character.
    QByteArray GetBytes(QStringView text) const;
    QString GetString(QByteArrayView bytes) const;

    bool operator==(const TEncoding&) const = default;

private:
    explicit TEncoding(QByteArray name) : FName(std::move(name)) {}

    QByteArray FName;
    bool FHasMark = false;
};

/// Guesses the encoding of text that doesn't declare one. This base class always answers UTF-8;
/// start-up registers one that looks at the bytes. Detectors have no state and serve any thread.
class TEncodingDetector {
public:
    virtual ~TEncodingDetector() = default;

    virtual TEncoding GetBytesEncoding(QByteArrayView bytes) const;
    /// Judges from the stream's position on and leaves the position where it was.
    virtual TEncoding GetStreamEncoding(QIODevice& stream) const;
    virtual TEncoding GetFileEncoding(const QString& fileName) const;
};

/// Replaces the base detector, before other threads start. Raises when it has been replaced already.
void RegisterEncodingDetector(std::unique_ptr<TEncodingDetector> detector);
/// Brings the base detector back.
void UnregisterEncodingDetector();

TEncoding DetectBytesEncoding(QByteArrayView bytes);
TEncoding DetectFileEncoding(const QString& fileName);
