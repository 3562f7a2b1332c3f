#pragma once

// Qt's documents know one kind of line break, and take LF, CR, CR LF, U+2029, U+FDD0 and U+FDD1 for it. The first two
// functions carry a text through a document so that each break that the user leaves alone comes back as it was.

#include <QString>

class QPlainTextEdit;
class QTextDocument;

/// Starts a new undo history.
void LoadMemoText(QPlainTextEdit& edit, const QString& text);
/// `loaded` is the text that the document was given. New lines end as the usual ones of that text do.
QString EditedMemoText(const QTextDocument& document, const QString& loaded);
/// Without the line breaks at the very end that the former text did not have. Nobody sees them there, and no search for
/// the text would find it.
QString WithoutTypedEnd(const QString& text, const QString& former);
/// The most characters that follow each other without one of the breaks.
qsizetype LongestRun(QStringView text, QStringView breaks);
