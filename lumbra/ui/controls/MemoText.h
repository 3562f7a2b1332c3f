#pragma once

// Qt's documents know one kind of line break, and take LF, CR, CR LF, U+2029, U+FDD0 and U+FDD1 for it. These two
// functions carry a text through a document so that each break that the user leaves alone comes back as it was.

#include <QString>

class QPlainTextEdit;
class QTextDocument;

/// Starts a new undo history.
void LoadMemoText(QPlainTextEdit& edit, const QString& text);
/// `loaded` is the text that the document was given. New lines end as the usual ones of that text do.
QString EditedMemoText(const QTextDocument& document, const QString& loaded);
/// Without the line breaks at the very end that the former text did not have, and without a blank that is all that was
/// added. Who is used to fields of one line presses Enter behind the text, which is no part of it: no search would find
/// it.
QString WithoutTypedEnd(const QString& text, const QString& former);
/// Whoever types there adds to it. All selected, it would be replaced by the first letter, and nothing brings it back.
bool IsNote(const QString& text);
/// The same, or a shorter one that is a phrase. Names of goods, people and places have few words that begin with a
/// small letter, and addresses have numbers.
bool IsRemark(const QString& text);
/// What a column is called tells of short remarks too, as of "Has a dog". One word may be a state, and is replaced by
/// the next.
bool IsShortRemark(const QString& text, const QString& column);
/// Names and numbers between commas and line breaks, while the parts of a note are clauses. Whoever types on one means
/// another address, however long it is.
bool IsAddress(const QString& text);
/// A name in place of a number or a mail address, a price in that of a telephone number, or the other way round: the
/// one has come where the other belongs. Short texts are codes, which may be of either kind.
bool IsOfOtherKind(const QString& former, const QString& typed);
/// The text is the former one with another value in it, as "MaranelloModena" and the number 43 in place of 4: a click
/// has set the cursor there, and the user believed to replace the value.
bool JoinsValues(const QString& former, const QString& text, bool isNumber);
/// Another text would hardly begin with what was typed, which goes on with the one that is there. Paths and the like
/// begin alike.
bool ContinuesText(const QString& text, const QString& typed);
/// The last word of a line is marked, as a double click beside it does, but no blank, comma or line break is to take
/// its place. `before` is the character in front of it.
bool GoesBehindWord(QChar before, const QString& marked, const QString& typed);
/// Whoever types on behind a text that he has not opened doesn't see yet how it ends.
bool NeedsBlankBetween(const QString& text, const QString& typed);
