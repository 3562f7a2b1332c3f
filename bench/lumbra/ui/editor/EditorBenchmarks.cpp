// Our editor against QPlainTextEdit, each time until the window has been painted. Only ours highlights.

#include "bench/support/Comparison.h"
#include "lumbra/ui/editor/SynMemo.h"
#include "lumbra/ui/highlighters/SqlHighlighter.h"

#include <QApplication>
#include <QClipboard>
#include <QPlainTextEdit>
#include <QTest>
#include <QTextBlock>

namespace {

QString Script(qint64 statements, QChar separator)
{
    QString text;
    for (qint64 i = 0; i < statements; ++i)
        text += QString("INSERT INTO planets (id, name, mass) VALUES (%1, 'Planet %1', 5.97);").arg(i) + separator;
    return text;
}

void TypeInto(QWidget& editor, const QString& keys)
{
    for (const QChar key : keys) {
        QTest::keyClick(&editor, key.toLatin1());
        QApplication::processEvents();
    }
}

/// The two editors, alike in size, font and wrapping.
class TRivals {
public:
    explicit TRivals(bool wordWrap) : FSuffix(wordWrap ? ", wrapped" : ", not wrapped")
    {
        FOurs.SetOptions(TZentSynMemo::SqlEditorOptions);
        FOurs.SetHighlighter(&FHighlighter);
        FOurs.SetGutter({.ShowLineNumbers = true});
        FOurs.SetWordWrap(wordWrap);
        FQts.setFont(FOurs.font());
        FQts.setLineWrapMode(wordWrap ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
        for (QWidget* editor : std::initializer_list<QWidget*>{&FOurs, &FQts}) {
            // So narrow that every line has to be wrapped.
            editor->resize(560, 780);
            editor->show();
        }
    }

    void OpenAndJump(const QString& text, int line)
    {
        Compare({.Name = "editor: open 1,000,000 lines and jump" + FSuffix,
                 .Ours =
                     [&] {
                         ShowInOurs(text, {1, line});
                     },
                 .Reference =
                     [&] {
                         ShowInQts(text, {1, line});
                     },
                 .Prepare = [&] { Clear(); },
                 .Rounds = 3});
    }

    void Type(const QString& name, const QString& text, TBufferCoord place, const QString& keys)
    {
        bool shown = false;
        const auto show = [&] {
            if (!std::exchange(shown, true)) {
                ShowInOurs(text, place);
                ShowInQts(text, place);
            }
        };
        Compare({.Name = "editor: type " + name + FSuffix,
                 .Ours = [&] { TypeInto(FOurs, keys); },
                 .Reference = [&] { TypeInto(FQts, keys); },
                 .Prepare = show,
                 .Rounds = 3});
    }

    /// As the SQL tab does, which keeps the text that it was last told.
    void TypeAndTellText(const QString& text, TBufferCoord place)
    {
        QString ours;
        QString qts;
        FOurs.OnChange = [&](QObject*) { ours = FOurs.GetText(); };
        const auto telling = QObject::connect(&FQts, &QPlainTextEdit::textChanged, [&] { qts = FQts.toPlainText(); });
        Type("and take the text", text, place, "abcd");
        FOurs.OnChange = nullptr;
        QObject::disconnect(telling);
    }

    void Paste(const QString& text)
    {
        QApplication::clipboard()->setText(text);
        const auto pasteInto = [](QWidget& editor) {
            QTest::keyClick(&editor, Qt::Key_V, Qt::ControlModifier);
            QApplication::processEvents();
        };
        Compare({.Name = "editor: paste 100,000 lines" + FSuffix,
                 .Ours = [&] { pasteInto(FOurs); },
                 .Reference = [&] { pasteInto(FQts); },
                 .Prepare = [&] { Clear(); },
                 .Rounds = 3});
    }

private:
    void ShowInOurs(const QString& text, TBufferCoord place)
    {
        FOurs.SetText(text);
        FOurs.SetCaretXY(place);
        QApplication::processEvents();
    }

    void ShowInQts(const QString& text, TBufferCoord place)
    {
        FQts.setPlainText(text);
        QTextCursor cursor = FQts.textCursor();
        cursor.setPosition(FQts.document()->findBlockByNumber(place.Line - 1).position() + place.Char - 1);
        FQts.setTextCursor(cursor);
        QApplication::processEvents();
    }

    void Clear()
    {
        ShowInOurs({}, {});
        ShowInQts({}, {});
    }

    QString FSuffix;
    TZentSynSQLiteSyn FHighlighter;
    TZentSynMemo FOurs;
    QPlainTextEdit FQts;
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);

    const int lines = int(ScaledSize(1'000'000));
    const QString script = Script(lines, u'\n');
    const QString longLine = Script(lines / 70, u' ');
    const QString statement = "select name from planets where mass > 5;\r";
    for (const bool wordWrap : {true, false}) {
        TRivals rivals(wordWrap);
        rivals.OpenAndJump(script, lines / 2);
        rivals.Type("at the top", script, {1, 1}, statement.repeated(3));
        rivals.Type("in the middle", script, {1, lines / 2}, statement.repeated(3));
        rivals.TypeAndTellText(script, {1, lines / 2});
        rivals.Type("in a line of 1 MB", longLine, {int(longLine.size() / 2), 1}, "abc");
        rivals.Paste(Script(lines / 10, u'\n'));
    }
}
