// What a user waits for in the Data tab, its viewers and code completion.

#include "bench/lumbra/views/BenchWindow.h"
#include "bench/support/Comparison.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/completion/CompletionProposal.h"
#include "lumbra/views/viewers/HexEditor.h"
#include "lumbra/views/viewers/MemoView.h"
#include "tests/support/engine/BareEngine.h"

#include <QTimer>

namespace {

/// The bare engine stays attached to the file as "f".
std::unique_ptr<TBareEngine> OpenNew(const TWindow& window, const QString& file, const QString& script)
{
    auto bare = std::make_unique<TBareEngine>(Format("attach '%s' as f; begin; %s; commit;", file, script));
    window.Main.GetMetadataList()->CloseAllDatabases();
    window.Main.OpenRecentDatabase(nullptr, file);
    Settle();
    return bare;
}

QString TableScript(const QString& name, qint64 rows)
{
    return Format("create table f.%s(id integer primary key, name text, price real);"
                  "with recursive c(n) as (select 1 union all select n + 1 from c limit %d)"
                  "insert into %s select n, 'name ' || n, n / 4.0 from c;",
                  name, rows, name);
}

TDataSet& Browse(const TWindow& window, const QString& table)
{
    window.Main.GetMetadataList()->SelectItem(window.Main.GetCurrentMetadata()->GetAliasName(), table);
    Settle();
    TDataSet& rows = *CheckedCast<TLumbraDataViewModel>(window.Main.GetSelectedViewModel())->GetDataSet();
    Assert(rows.GetActive() && !rows.IsEmpty(), table + " is not on show");
    return rows;
}

void CompareBrowsing(const TWindow& window)
{
    Compare({.Name = "data: show 1,000,000 rows against 1,000",
             .Ours = [&] { Browse(window, "large"); },
             .Reference = [&] { Browse(window, "small"); },
             .Prepare = [&] { Browse(window, "other"); },
             .Rounds = 21});
}

void CompareEditing(const TWindow& window)
{
    // The disk is not what is measured.
    window.Main.CurrentDatabase()->Execute("pragma synchronous = off");
    const auto edit = [&](bool counts) {
        window.Main.Settings().SetShowRecordCounts(counts);
        TDataSet& rows = Browse(window, "large");
        rows.First();
        for (qint64 done = ScaledSize(1000); done > 0; --done) {
            rows.Edit();
            rows.FieldByName("price").SetAsFloat(rows.FieldByName("price").GetAsFloat() + 1);
            rows.Next();
            Settle();
        }
    };
    Compare({.Name = "data: 1,000 edits with record counts against without",
             .Ours = [&] { edit(true); },
             .Reference = [&] { edit(false); },
             .Rounds = 3});
}

void CompareCompletion(const TWindow& window, const QString& file)
{
    const qint64 tables = ScaledSize(2000);
    QString script;
    for (int number = 0; number < tables; ++number)
        script += Format("create table f.t%d(id integer primary key, name text);", number);
    const std::unique_ptr<TBareEngine> bare = OpenNew(window, file, script);

    const auto context = Completion::TCaretContext::At(u"select * from ", 14);
    const auto propose = [&] {
        Assert(Completion::BuildProposals(context, GetCompletionProposal(), nullptr).size() > tables);
    };
    Compare({.Name = "data: completion over 2,000 tables",
             .Ours = propose,
             .Reference = [&] { KeepResult(bare->Run("select name from f.sqlite_master where type = 'table'")); },
             .Rounds = 21});
}

void CompareTextEditor(const TWindow& window, const QString& file)
{
    const qint64 size = ScaledSize(400'000);
    const std::unique_ptr<TBareEngine> bare =
        OpenNew(window, file,
                Format("create table f.texts(id integer primary key, word text, words text);"
                       "insert into f.texts values (1, printf('%%.*c', %d, 'x'), "
                       "replace(printf('%%.*c', %d, 'x'), 'x', 'word '))",
                       size, size / 5));
    TDataSet& rows = Browse(window, "texts");
    const auto show = [&rows](const QString& field) {
        return [text = &rows.FieldByName(field)] {
            QTimer::singleShot(0, [] {
                Settle();
                QApplication::activeModalWidget()->close();
            });
            TfrmMemoView::EditText(text);
        };
    };
    Compare({.Name = "data: text editor, a word of 400,000 against short ones",
             .Ours = show("word"),
             .Reference = show("words")});
}

void CompareHexPainting()
{
    TZentHexEditor editor;
    editor.show();
    const auto paint = [&editor](qsizetype size) {
        return [&editor, bytes = QByteArray(size, 'x')] {
            editor.SetAsBytes(bytes);
            editor.SetTopRow(editor.GetRowCount() / 2);
            KeepResult(editor.grab());
        };
    };
    Compare({.Name = "data: hex viewer over 100 MB against 10 KB",
             .Ours = paint(ScaledSize(100'000'000)),
             .Reference = paint(10'000),
             .Rounds = 21});
}

} // namespace

void CompareDataViews(const TWindow& window, const QDir& folder)
{
    OpenNew(window, folder.filePath("rows.db"),
            TableScript("large", ScaledSize(1'000'000)) + TableScript("small", 1000) + TableScript("other", 1));
    window.Trigger("acViewDataTab");
    CompareBrowsing(window);
    CompareEditing(window);
    CompareCompletion(window, folder.filePath("names.db"));
    CompareTextEditor(window, folder.filePath("texts.db"));
    CompareHexPainting();
}
