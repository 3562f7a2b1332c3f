#include "platform/firebird/Charset.h"

#include <string_view>

namespace {

// Windows-1252 differs from Latin-1 only in the bytes 0x80 to 0x9F; five of those stand for themselves.
constexpr char16_t FirstSpecial = 0x80;
constexpr std::u16string_view Specials = u"€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ";
static_assert(Specials.size() == 32);

bool IsSpecial(char16_t code)
{
    return code >= FirstSpecial && code < FirstSpecial + Specials.size();
}

char Windows1252Byte(char16_t code)
{
    if (code <= 0xFF && !IsSpecial(code))
        return static_cast<char>(code);
    const size_t position = Specials.find(code);
    return position == Specials.npos ? '?' : static_cast<char>(FirstSpecial + position);
}

} // namespace

QByteArray CharsetName(TFirebirdCharset charset)
{
    return charset == TFirebirdCharset::Utf8 ? "UTF8" : "ISO8859_1";
}

QByteArray EncodeText(QStringView text, TFirebirdCharset charset)
{
    if (charset == TFirebirdCharset::Utf8)
        return text.toUtf8();
    QByteArray bytes;
    bytes.reserve(text.size());
    for (const QChar character : text) {
        if (!character.isLowSurrogate())
            bytes.append(Windows1252Byte(character.unicode()));
    }
    return bytes;
}

QString DecodeText(QByteArrayView bytes, TFirebirdCharset charset)
{
    if (charset == TFirebirdCharset::Utf8)
        return QString::fromUtf8(bytes);
    QString text = QString::fromLatin1(bytes);
    for (QChar& character : text) {
        if (IsSpecial(character.unicode()))
            character = Specials[character.unicode() - FirstSpecial];
    }
    return text;
}
