#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Image.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/views/records/DBEditors.h"
#include "lumbra/views/records/RecordEditor.h"
#include "lumbra/views/viewers/BlobView.h"
#include "lumbra/views/viewers/HexEditor.h"
#include "lumbra/views/viewers/ImageView.h"
#include "lumbra/views/viewers/MemoView.h"
#include "tests/lumbra/views/DataTabFixture.h"
#include "tests/lumbra/views/OpenedUrls.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QBuffer>
#include <QCheckBox>
#include <QClipboard>
#include <QGroupBox>
#include <QToolButton>

using testing::ElementsAre;

namespace {

using TStep = TDialogDriver::TStep;

QByteArray Png(int width)
{
    QImage image(width, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    QBuffer file;
    image.save(&file, "PNG");
    return file.data();
}

QString Hex(const QByteArray& bytes)
{
    return bytes.toHex().toUpper();
}

TStep Naming(const QString& fileName)
{
    return [fileName](QDialog& dialog) {
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(fileName);
        dialog.accept();
    };
}

TStep TypingAndOk(const QString& keys)
{
    return [keys](QDialog& dialog) {
        QTest::keyClicks(dialog.focusWidget(), keys);
        PressButton(dialog, "OK");
    };
}

QWidget& EditorOf(const QDialog& form, const QString& fieldName)
{
    return *form.findChild<TZentDBEditor*>(fieldName)->focusProxy();
}

/// Behind the text.
void Click(QWidget& editor)
{
    const auto* memo = qobject_cast<QPlainTextEdit*>(&editor);
    QWidget& text = memo ? *memo->viewport() : editor;
    QTest::mouseClick(&text, Qt::LeftButton, {}, text.rect().bottomRight());
}

void Retype(const QDialog& form, const QString& fieldName, const QString& text)
{
    QTest::keyClick(&EditorOf(form, fieldName), Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(&EditorOf(form, fieldName), text);
}

struct Viewers : TDataTabFixture {};

/// A table with every storage class in a column of every type, in a UTF-8, a UTF-16 or an attached file. The shell
/// makes each edit in a twin of it, with the columns' affinity, and both must end alike.
struct EveryValueInEveryColumn : TDataTabFixture, testing::WithParamInterface<const char*> {
    void SetUp() override
    {
        QStringList columns;
        for (const QString& type : Types)
            columns.append(Format("c%s %s", type, type));
        QString script = Format("create table t(%s); create table twin(%s);", columns.join(','), columns.join(','));
        for (const char* value : {"null", "7", "1.5", "'aé' || char(13, 10, 13)", "x'6162'", "x'ff00'"})
            script += "insert into t values (" + QStringList(Types.size(), value).join(',') + ");";
        script += "insert into twin select * from t";

        if (GetParam() != QString("attached"))
            return Open(Format("pragma encoding = '%s';", GetParam()) + script);
        Open("create table t(namesake)");
        File = Program.Folder().Path("attached.db");
        RunShell(File, script + ';');
        BrowseAttached(File, "t");
    }

    void EditEachValue(void (*edit)(TField*), const TStep& step)
    {
        for (; !Rows().Eof(); Rows().Next()) {
            for (const QString& type : Types) {
                const TDialogDriver user({step});
                edit(&Field("c" + type));
            }
        }
    }

    /// The expression for a column's type says what each former value, "$", has become.
    void ExpectStored(const std::function<QString(const QString& type)>& expressionFor)
    {
        QStringList changes;
        QStringList dump;
        for (const QString& type : Types) {
            changes.append(QString("$ = " + expressionFor(type)).replace(u'$', "c" + type));
            dump.append(QString("select '$', rowid, typeof($), hex(quote($)) from %1").replace(u'$', "c" + type));
        }
        Stored("update twin set " + changes.join(','));
        const QStringList expected = Stored(dump.join(';').arg("twin"));
        EXPECT_EQ(expected.size(), 6 * Types.size());
        EXPECT_THAT(Stored(dump.join(';').arg("t")), testing::ElementsAreArray(expected));
    }

    static bool IsForBytes(const QString& type) { return type == "blob" || type == "image"; }

    const QStringList Types{"",        "text", "memo", "integer",  "real",  "blob", "image",
                            "boolean", "date", "time", "datetime", "money", "guid"};
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Files, EveryValueInEveryColumn, testing::Values("UTF8", "UTF16le", "attached"),
                         [](const auto& file) { return std::string(file.param); });

TEST_P(EveryValueInEveryColumn, IsEditedAsText)
{
    EditEachValue(TfrmMemoView::EditText, TypingAndOk("1"));
    ExpectStored([](const QString& type) {
        return Format("case typeof($) when 'null' then %s when 'integer' then $ + 10 when 'real' then $ + 10"
                      " when 'text' then '1' || $ else iif($ = x'6162', x'316162', $) end",
                      IsForBytes(type) ? "x'31'" : "'1'");
    });
}

TEST_P(EveryValueInEveryColumn, IsEditedAsBytes)
{
    EditEachValue(TfrmBlobView::EditBlob, TypingAndOk("01"));
    // The first byte of a number is its lowest.
    ExpectStored([](const QString&) {
        return "case typeof($) when 'null' then x'01' when 'integer' then 1"
               " when 'real' then $ + iif($ = 7, 4.0, 1.0) / (1 << 52)"
               " when 'text' then char(1) || substr($, 2) else iif($ = x'6162', x'0162', x'0100') end";
    });
}

TEST_P(EveryValueInEveryColumn, IsReplacedByAPicture)
{
    const QString picture = Program.Folder().Write("picture.png", Png(8));
    EditEachValue(TfrmImageView::EditImage, [&](QDialog& viewer) {
        static_cast<TFieldViewer&>(viewer).LoadFromFile(picture);
        PressButton(viewer, "OK");
    });
    ExpectStored([](const QString&) { return Format("x'%s'", Hex(Png(8))); });
}

TEST_P(EveryValueInEveryColumn, IsEditedInTheForm)
{
    struct TEdit {
        QString Typed, Expected;
    };
    const TEdit asText{"12", "case typeof($) when 'integer' then 12 when 'real' then 12.0 else '12' end"};
    const QHash<QString, TEdit> edits{
        {"", asText},
        {"text", asText},
        {"memo", asText},
        {"integer", {"12", "12"}},
        {"real", {"12.5", "12.5"}},
        {"boolean", {"", "typeof($) in ('null', 'text')"}},
        {"date", {"2021-03-04", "'2021-03-04'"}},
        {"time", {"10:20:30.500", "'10:20:30.500'"}},
        {"datetime", {"2021-03-04 10:20:30.500", "'2021-03-04 10:20:30.500'"}},
        {"money", {"12.25", "12.25"}},
        {"guid", {"{11111111-2222-3333-4444-555555555555}", "x'11111111222233334444555555555555'"}},
    };
    for (; !Rows().Eof(); Rows().Next()) {
        const TDialogDriver user({[&](QDialog& form) {
            for (const auto& [type, edit] : edits.asKeyValueRange()) {
                if (auto* box = qobject_cast<QCheckBox*>(&EditorOf(form, "c" + type)))
                    box->click();
                else
                    Retype(form, "c" + type, edit.Typed);
            }
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute();
    }
    // Bytes are only edited in the viewers.
    ExpectStored([&](const QString& type) {
        return IsForBytes(type) ? "$" : Format("iif(typeof($) = 'blob', $, %s)", edits[type].Expected);
    });
}

TEST_F(Viewers, ConfirmingWithoutAChangeWritesNothingWhateverTheValueAndItsColumn)
{
    const QStringList types{"",     "text", "integer",  "real",  "blob", "boolean",
                            "date", "time", "datetime", "money", "guid"};
    const QStringList values{
        "null", "7", "1.5", "'a' || char(13) || 'é' || char(10)", "x'ff00'", "cast(x'e900' as text)"};
    QStringList columns;
    for (const QString& type : types)
        columns.append(Format("c%s %s", type, type));
    QString script = "create table t(" + columns.join(',') + ");";
    for (const QString& value : values)
        script += "insert into t values (" + QStringList(types.size(), value).join(',') + ");";

    const QString attached = Program.Folder().Path("attached.db");
    RunShell(attached, script);

    for (const QString encoding : {"UTF-16be", "UTF-8"}) {
        Open("pragma encoding = '" + encoding + "';" + script);
        if (encoding == "UTF-8")
            BrowseAttached(attached, "t");
        int edits = 0;
        Rows().BeforeEdit = [&](TDataSet*) { ++edits; };
        for (; !Rows().Eof(); Rows().Next()) {
            for (const QString& type : types) {
                const TDialogDriver user({Pressing("OK"), Pressing("OK"), Pressing(Qt::Key_Escape)});
                TfrmMemoView::EditText(&Field("c" + type));
                TfrmBlobView::EditBlob(&Field("c" + type));
                TfrmImageView::EditImage(&Field("c" + type));
            }
            const TDialogDriver user({Pressing("OK")});
            TfrmRecordEditor(Rows()).Execute();
        }
        Rows().BeforeEdit = nullptr;
        EXPECT_EQ(edits, 0) << encoding;
    }
}

TEST_F(Viewers, AnEditKeepsTheStorageClassWhileItFits)
{
    struct TCase {
        void (*Edit)(TField*);
        QString Column, Value, Keys, Expected, Encoding = "UTF-8";
    };
    const auto text = TfrmMemoView::EditText;
    const auto hex = TfrmBlobView::EditBlob;
    const TCase cases[] = {
        {text, "blob", "'é'", "a", "text|61C3A9"},
        {text, "text", "x'c3a9'", "a", "blob|61C3A9"},
        {text, "text", "x'c3a9'", "a", "blob|61C3A9", "UTF-16le"},
        {text, "", "7", "1", "integer|3137"},
        {text, "", "7", "00", "text|303037"},
        {text, "", "7", "1000000000000000000", "text|3130303030303030303030303030303030303037"},
        {text, "blob", "null", "a", "blob|61"},
        {text, "text", "char(13, 10, 10, 13)", "a", "text|610D0A0A0D"},
        {text, "text", "x'ff'", "a", "blob|FF"},
        {text, "text", "cast(x'e9' as text)", "a", "text|E9"},
        {hex, "text", "'ab'", "41", "text|4162"},
        {hex, "text", "'ab'", "ff", "blob|FF62"},
        {hex, "text", "'ab'", "0041", "text|00410062", "UTF-16be"},
        {hex, "text", "'a'", "004142", "blob|004142", "UTF-16be"},
        {hex, "text", "cast(x'610000d8' as text)", "62", "blob|620000D8", "UTF-16le"},
        {hex, "integer", "1", "02", "integer|32"},
        {hex, "integer", "1", "000000000000000009", "blob|000000000000000009"},
        {hex, "real", "1.5", "ffffffffffffffff", "blob|FFFFFFFFFFFFFFFF"},
    };
    for (const TCase& each : cases) {
        Open(Format("pragma encoding = '%s'; create table t(a %s); insert into t values (%s)", each.Encoding,
                    each.Column, each.Value));
        const TDialogDriver user({TypingAndOk(each.Keys)});
        each.Edit(&Field("a"));
        EXPECT_THAT(Stored("select typeof(a), hex(a) from t"), ElementsAre(each.Expected)) << each.Value << each.Keys;
    }
}

TEST_F(Viewers, TheRecordEditorKeepsWhatAValueSaysBeyondItsColumnsType)
{
    Open("create table t(d date, z datetime, m money, plain date);"
         "insert into t values ('2020-01-02 10:30:00', '2020-01-02T10:30:00+02:00', 1.23456, '2020-01-02')");
    const TDialogDriver user({[](QDialog& form) {
        Retype(form, "d", "2020-01-03 10:30:00");
        Retype(form, "z", "2020-01-03T10:30:00+02:00");
        Retype(form, "m", "2.23456");
        Retype(form, "plain", "2020-01-03 00:00");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"),
                ElementsAre("2020-01-03 10:30:00|2020-01-03T10:30:00+02:00|2.23456|2020-01-03"));
}

TEST_F(Viewers, FilesAreLoadedAndSavedByteForByte)
{
    struct TCase {
        void (*Edit)(TField*);
        QString Value;
        QByteArray Saved, Loaded;
        QString Expected;
    };
    const TCase cases[] = {
        {TfrmMemoView::EditText, "'é' || char(13)", "é\r", "a\r\né\n\r", "text|610D0AC3A90A0D"},
        {TfrmMemoView::EditText, "x'61'", "a", QByteArray::fromHex("fffee9000a00"), "blob|C3A90A"},
        {TfrmBlobView::EditBlob, "x'ff00'", QByteArray::fromHex("ff00"), QByteArray::fromHex("00fe0d"), "blob|00FE0D"},
        {TfrmBlobView::EditBlob, "'ab'", "ab", "é", "text|C3A9"},
    };
    const TTempFolder& folder = Program.Folder();
    for (const TCase& each : cases) {
        Open(Format("create table t(a); insert into t values (%s)", each.Value));
        folder.Write("saved.dat", "mine");
        const TDialogDriver user({[](QDialog& viewer) {
                                      for (const char* button : {"Save", "Load", "OK"})
                                          PressButton(viewer, button);
                                  },
                                  Naming(folder.Path("saved.dat")), Pressing("Yes"),
                                  Naming(folder.Write("loaded.dat", each.Loaded))});
        each.Edit(&Field("a"));
        EXPECT_EQ(folder.Read("saved.dat"), each.Saved);
        EXPECT_THAT(Stored("select typeof(a), hex(a) from t"), ElementsAre(each.Expected));
    }
}

TEST_F(Viewers, SavingNeverReplacesAnOpenDatabase)
{
    Open("create table t(a); insert into t values ('note')");
    const QString attached = Program.Folder().Path("attached.db");
    RunShell(attached, "create table kept(a);");
    Program.RunSQL(Format("attach '%s' as aux", attached));
    Browse("t");
    for (const QString& used : {File, attached, File + "-journal"}) {
        const TDialogDriver user({[](QDialog& viewer) {
                                      PressButton(viewer, "Save");
                                      PressButton(viewer, "Cancel");
                                  },
                                  Naming(used), Pressing("OK"), Closing()});
        TfrmMemoView::EditText(&Field("a"));
        EXPECT_EQ(user.Texts().value(2).trimmed(), "File " + used + " belongs to an open database.");
    }
    EXPECT_THAT(Stored("select a from t"), ElementsAre("note"));
    EXPECT_THAT(RunShell(attached, ".tables"), ElementsAre("kept"));
}

TEST_F(Viewers, AnInvalidTextIsSavedAsItIsStored)
{
    Open("create table t(a); insert into t values (cast(x'61e9' as text))");
    const TDialogDriver user({[](QDialog& viewer) {
                                  PressButton(viewer, "Save");
                                  PressButton(viewer, "OK");
                              },
                              Naming(Program.Folder().Path("saved.txt"))});
    TfrmMemoView::EditText(&Field("a"));
    EXPECT_EQ(Hex(Program.Folder().Read("saved.txt")), "61E9");
}

TEST_F(Viewers, ACopiedPictureIsPastedWithEveryPixel)
{
    for (const QImage::Format format : {QImage::Format_RGB32, QImage::Format_ARGB32}) {
        QImage image(3, 2, format);
        image.fill(Qt::red);
        image.setPixelColor(1, 1, QColor(0, 0, 255, image.hasAlphaChannel() ? 100 : 255));
        QBuffer file;
        image.save(&file, "PNG");
        Open(Format("create table t(a blob, b blob); insert into t values (x'%s', 0)", Hex(file.data())));
        const auto pressing = [](const char* first, const char* second) {
            return [=](QDialog& viewer) {
                PressButton(viewer, first);
                PressButton(viewer, second);
            };
        };
        const TDialogDriver user({pressing("Copy", "Cancel"), pressing("Paste", "OK")});
        TfrmImageView::EditImage(&Field("a"));
        TfrmImageView::EditImage(&Field("b"));
        const QByteArray pasted = QByteArray::fromHex(Stored("select hex(b) from t").at(0).toLatin1());
        EXPECT_TRUE(QImage::fromData(pasted) == image) << format;
    }
}

TEST_F(Viewers, TheEditButtonOpensWhatFitsAndClearingStoresNullExceptForText)
{
    Open(Format("create table t(a text, b blob, c blob); insert into t values ('x', x'%s', zeroblob(500000))",
                Hex(Png(8))));
    const auto clearing = [](const QString& caption) {
        return [caption](QDialog& dialog) {
            EXPECT_EQ(dialog.windowTitle(), caption);
            PressButton(dialog, "Clear");
            PressButton(dialog, "OK");
        };
    };
    const TDialogDriver user({clearing("Text Editor: a"), clearing("Image Editor: b"), clearing("Hex Editor: c")});
    for (const char* column : {"a", "b", "c"})
        PressEditButton(column);
    EXPECT_THAT(Stored("select quote(a), quote(b), quote(c) from t"), ElementsAre("''|NULL|NULL"));
}

TEST_F(Viewers, APictureIsStoredAsABlobAndSurvivesFilesThatCannotBeLoaded)
{
    Open("create table t(a blob); insert into t values ('none')");
    const THandledFailures failures;
    const TTempFolder& folder = Program.Folder();
    folder.Write("taken.png", "mine");
    const TDialogDriver user({[&](QDialog& dialog) {
                                  for (const char* button : {"Load", "Load", "Save", "Save"})
                                      PressButton(dialog, button);
                                  EXPECT_ANY_THROW(static_cast<TFieldViewer&>(dialog).LoadFromFile(folder.Path()));
                                  PressButton(dialog, "OK");
                              },
                              Naming(folder.Write("good.png", Png(8))),
                              Naming(folder.Write("cut.png", Png(9).left(50))), Naming(folder.Path("taken.jpg")),
                              Pressing("No"), Naming(folder.Path("new.jpg"))});
    TfrmImageView::EditImage(&Field("a"));
    EXPECT_THAT(failures.Messages(), ElementsAre(folder.Path("cut.png") + " is no picture, or a damaged one"));
    EXPECT_EQ(folder.Read("taken.png"), "mine");
    EXPECT_EQ(folder.Read("new.png"), Png(8));
    EXPECT_THAT(Stored("select typeof(a), hex(a) from t"), ElementsAre("blob|" + Hex(Png(8))));
}

TEST_F(Viewers, FollowsAnOutsideProgramThatReplacesThePictureFile)
{
    Open(Format("create table t(a blob); insert into t values (x'%s')", Hex(Png(8))));
    const TOpenedUrls opened("file");
    const TDialogDriver user({[&](QDialog& dialog) {
        const auto width = [&] { return dialog.findChild<TImage*>()->GetPicture().GetBitmap().width(); };
        PressButton(dialog, "Open");
        const QString file = opened.Urls.at(0).toLocalFile();
        RunTool("truncate", {"--size=50", file});
        QTest::qWait(800);
        EXPECT_EQ(width(), 8);
        RunTool("mv", {Program.Folder().Write("edited.png", Png(30)), file});
        EXPECT_TRUE(WaitUntil([&] { return width() == 30; }));
        PressButton(dialog, "OK");
    }});
    PressEditButton("a");
    EXPECT_THAT(Stored("select hex(a) from t"), ElementsAre(Hex(Png(30))));
    EXPECT_FALSE(QFile::exists(opened.Urls.at(0).toLocalFile()));
}

TEST_F(Viewers, TypingIntoTheRecordEditorAtOnceKeepsTheKey)
{
    Open("create table t(id integer primary key, name text); insert into t values (1, '')");
    const TDialogDriver user({TypingAndOk("7")});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("1|7"));
}

TEST_F(Viewers, EachNewRecordOfTheRecordEditorIsTypedFromItsFirstFieldOn)
{
    Open("create table t(id integer primary key, code text, name text); create table u(code text primary key, name);"
         "create table v(code integer primary key, name)");
    for (const char* table : {"t", "u", "v"}) {
        Browse(table);
        const TDialogDriver user({[](QDialog& dialog) {
            const auto& navigator = *dialog.findChild<TZentDBNavigator*>();
            for (const char* keys : {"41⇥Salt", "42⇥Rice"}) {
                navigator.GetButton(nbAppend).click();
                TypeKeys(dialog, keys);
                navigator.GetButton(nbPrior).click();
            }
            PressButton(dialog, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_THAT(Stored(QString("select code, name from ") + table), ElementsAre("41|Salt", "42|Rice"));
    }
}

TEST_F(Viewers, ALineOfTheRecordEditorTakesNoBreakAndTabSelectsIt)
{
    Open("create table t(n integer, name varchar(50), note varchar(50), both varchar(50), pasted varchar(50));"
         "insert into t values (1, 'old' || char(10), 'kept', 'one' || char(10) || 'two', '')");
    const TDialogDriver user({[](QDialog& form) {
        // Only the active window's controls hear that the focus has come.
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        EditorOf(form, "n").setFocus();
        PressKey(form, Qt::Key_Tab);
        TypeKeys(form, "new↵↵x");
        PressKey(form, Qt::Key_Tab);
        QGuiApplication::clipboard()->setText("a cell\n");
        PressKey(form, Qt::Key_V, Qt::ControlModifier);
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select name, note, hex(both), hex(pasted) from t"),
                ElementsAre(Format("new|kept|%s|%s", Hex("one\ntwo x"), Hex("a cell"))));
}

TEST_F(Viewers, EnterAndTabLeadThroughTheRecordEditorFromRecordToRecord)
{
    Open("create table t(id integer primary key, name varchar(50), n integer, note varchar(50))");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
        // The blank behind the last value means OK.
        TypeKeys(form, "Ann↵1↵old↵Ben B↵2⇥new⇥ ");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select name, n, note from t"), ElementsAre("Ann|1|old", "Ben B|2|new"));
}

TEST_F(Viewers, AForeignKeyThatIsEmptiedInTheRecordEditorRefersToNothing)
{
    Open("create table p(code text primary key); insert into p values ('a');"
         "create table t(note text, p text references p); insert into t values ('b', 'a')");
    const TDialogDriver user({[](QDialog& form) {
        for (const char* field : {"note", "p"}) {
            EditorOf(form, field).setFocus();
            PressKey(form, Qt::Key_A, Qt::ControlModifier);
            PressKey(form, Qt::Key_Delete);
        }
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select quote(note), quote(p) from t"), ElementsAre("''|NULL"));
}

TEST_F(Viewers, AYesOrNoOfTheRecordEditorIsTypedAsInTheGrid)
{
    Open("create table t(n integer, paid boolean, called boolean, note text); insert into t values (1, 0, 0, 'old')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        // The amount was meant for the field behind the box.
        TypeKeys(form, "2↵1↵17");
        PressButton(form, "OK");
    }});
    const THandledFailures failures;
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(failures.Messages(), ElementsAre("Yes is written as 1, no as 0."));
    EXPECT_THAT(Stored("select * from t"), ElementsAre("2|1|0|old"));
}

TEST_F(Viewers, TabAndEnterBehindARecordBeginTheNextOneInItsFirstField)
{
    Open("create table t(name text, phone text)");
    Rows().Append();
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "Ann⇥11⇥↵Bob⇥22");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|11", "Bob|22"));
}

TEST_F(Viewers, ANewRecordShowsTheYesThatItsColumnStoresUnasked)
{
    Open("create table t(name text, transfer boolean default 1, meal boolean default 1, paid boolean default 0)");
    Rows().Append();
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        const QList<QCheckBox*> boxes = form.findChildren<QCheckBox*>();
        ASSERT_EQ(boxes.size(), 3);
        EXPECT_TRUE(boxes[0]->isChecked() && boxes[1]->isChecked());
        EXPECT_EQ(boxes[2]->checkState(), Qt::Unchecked);
        TypeKeys(form, "Ann");
        boxes[0]->click();
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|0|1|0"));
}

TEST_F(Viewers, AmongNotesAShortOneIsAddedToFromRecordToRecord)
{
    const QStringList cases[] = {{"key no 15", "two\nlines", "wife Jill too"},
                                 {"comes by bus", "lives with her son", "a little wet"}};
    for (const QStringList& notes : cases) {
        Open(Format("create table t(name text, note text); insert into t values ('Ann', null), ('Ben', '%s'),"
                    "('Cem', '%s'), ('Dan', '%s'), ('Eve', null)",
                    notes[0], notes[1], notes[2]));
        Rows().SetFilter("name <> 'Cem'");
        Rows().SetFiltered(true);
        const TDialogDriver user({[](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            for (int record = 0; record < 3; ++record) {
                TypeKeys(form, "/called");
                PressKey(form, Qt::Key_PageDown);
            }
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute("note");
        EXPECT_EQ(Stored("select note from t where note is not null").join(u'\n'),
                  QStringList({"/called", notes[0] + "/called", notes[1], notes[2] + "/called"}).join(u'\n'));
    }
}

TEST_F(Viewers, EnterLeavesATextOrBeginsALineInItAsTheUserHasAnswered)
{
    // For a new record, what is stored of it by either answer.
    const std::tuple<const char*, QStringList, QStringList> cases[] = {
        {"Ann↵555↵one↵Ben⇥7⇥two", {"Ann|555|one", "Ben|7|two"}, {"Ann/555/one/Ben|7|two"}},
        // Nobody means a line in a text that is still empty.
        {"Ann⇥↵one↵two⇥Ben", {"Ann||one", "two|Ben|"}, {"Ann||one/two", "Ben||"}}};
    for (const auto& [keys, goingOn, withLines] : cases) {
        for (const char* answer : {"Yes", "No"}) {
            Open("create table t(name text, phone text, note text)");
            Rows().Append();
            const TStep type = [keys = keys](QDialog& form) {
                form.activateWindow();
                ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                TypeKeys(form, keys);
                PressButton(form, "OK");
            };
            const TDialogDriver user({type, Pressing(answer)});
            TfrmRecordEditor(Rows(), tkAsk).Execute();
            EXPECT_EQ(Stored("select replace(name, char(10), '/'), phone, replace(note, char(10), '/') from t"),
                      answer == QString("No") ? goingOn : withLines)
                << keys << answer;
        }
    }
}

TEST_F(Viewers, TheAnswerWhatEnterDoesHoldsForTheNextRecordEditor)
{
    Open("create table t(name text, village text, phone text); insert into t values ('Ann', null, '1')");
    Program.Settings().SetTextEnterKey(tkAsk);
    const auto typing = [](const char* keys) {
        return [=](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            TypeKeys(form, keys);
            // Behind the question, what is typed replaces the next field's value as before it.
            TypeKeys(form, "3");
            PressButton(form, "OK");
        };
    };
    const TDialogDriver user({typing("2↵"), Pressing("No"), typing("4↵")});
    GetService<IRecordEditors>()->EditRecord(Rows(), "village", Program.Settings());
    EXPECT_THAT(Stored("select village, phone from t"), ElementsAre("2|3"));
    GetService<IRecordEditors>()->EditRecord(Rows(), "village", Program.Settings());
    EXPECT_THAT(Stored("select village, phone from t"), ElementsAre("4|3"));
}

TEST_F(Viewers, WhatEnterDoesInNotesIsAskedOnceMoreOnACard)
{
    const std::pair<const char*, QStringList> cases[] = {{"No", {"Ann|Rome|fed/well", "Ben|Oslo|"}},
                                                         {"Yes", {"Ann/Rome/fed/well|Ben/Oslo|"}}};
    for (const auto& [answer, rows] : cases) {
        Open("create table t(name text, city text, note text); insert into t(note) values ('a' || char(10) || 'b')");
        Rows().Append();
        const TStep type = [](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            TypeKeys(form, "Ann↵Rome↵fed↵well");
            PressKey(form, Qt::Key_Tab);
            TypeKeys(form, "Ben↵Oslo");
            PressButton(form, "OK");
        };
        const TDialogDriver user({type, Pressing(answer)});
        TfrmRecordEditor(Rows(), tkNewLine).Execute();
        EXPECT_EQ(Stored("select replace(name, char(10), '/'), replace(city, char(10), '/'), replace(note, char(10), "
                         "'/') from t where name"
                         " is not null"),
                  rows);
    }
}

TEST_F(Viewers, EnterBeginsALineInAClickedNoteWhateverTheAnswer)
{
    // What is typed behind a click at the end of the note.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"one", "↵7", "one|7"},
        {"one", "s↵7", "ones|7"},
        {"Rain.\nRead.", "↵Slept.↵Ate.", "Rain./Read./Slept./Ate.|old"},
        {"Rain.\nRead.", " Slept.↵Ate.", "Rain./Read. Slept./Ate.|old"}};
    for (const auto& [note, keys, stored] : cases) {
        Open(
            Format("create table t(name text, note text, next text); insert into t values ('Ann', '%s', 'old')", note));
        const TDialogDriver user({[keys = keys](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            Click(EditorOf(form, "note"));
            PressKey(form, Qt::Key_End, Qt::ControlModifier);
            TypeKeys(form, keys);
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_THAT(Stored("select replace(note, char(10), '/'), next from t"), ElementsAre(stored)) << keys;
    }
}

TEST_F(Viewers, AWordThatADoubleClickBesideItHasMarkedIsReplacedByWordsOnly)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"ring after 17h", ", no Sunday", "ring after 17h, no Sunday"},
        {"ring after 17h", " no Sunday", "ring after 17h no Sunday"},
        {"Rome", "Oslo", "Oslo"}};
    for (const auto& [former, keys, stored] : cases) {
        Open(Format("create table t(name text, note text); insert into t values ('Ann', '%s')", former));
        const TDialogDriver user({[keys = keys](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            QWidget* text = CheckedCast<QPlainTextEdit>(&EditorOf(form, "note"))->viewport();
            const QPoint beside(text->width() - 2, text->height() / 2);
            QTest::mouseClick(text, Qt::LeftButton, {}, beside);
            QTest::mouseDClick(text, Qt::LeftButton, {}, beside);
            TypeKeys(form, keys);
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute("name");
        EXPECT_THAT(Stored("select note from t"), ElementsAre(stored));
    }
}

TEST_F(Viewers, CardsAreTypedIntoTheRecordEditorOneBehindTheOther)
{
    const std::tuple<const char*, const char*, const char*, QStringList> cases[] = {
        // As in a spreadsheet.
        {"id integer primary key, name text, city text",
         "name",
         "Carl⇥Lynn↵Dora⇥Boston↵Emil⇥",
         {"1|Carl|Lynn", "2|Dora|Boston", "3|Emil|"}},
        {"isbn text primary key, title text", "isbn", "978↵Emma↵979↵Ivanhoe↵", {"978|Emma", "979|Ivanhoe"}},
        {"id integer primary key, name text", "id", "8↵Carl↵9↵Dora↵", {"8|Carl", "9|Dora"}},
        {"name text, note text", "name", "Ann⇥a⇥Ben⇥↵Cem⇥b", {"Ann|a", "Ben|", "Cem|b"}},
        {"title text, name text", "title", "Dr↵Ann↵↵Ben↵", {"Dr|Ann", "|Ben"}},
        {"name text, photo blob", "name", "Carl↵Dora⇥Emil↵", {"Carl|", "Dora|", "Emil|"}}};
    for (const auto& [columns, first, keys, stored] : cases) {
        Open(Format("create table t(%s)", columns));
        Rows().Append();
        const TDialogDriver user({[first = first, keys = keys](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            Click(EditorOf(form, first));
            TypeKeys(form, keys);
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_EQ(Stored("select * from t"), stored) << columns;
    }
}

TEST_F(Viewers, TheSecondLineOfANoteIsNoRecordWithoutAQuestion)
{
    Open("create table t(id integer primary key, name text not null, note text)");
    Rows().Append();
    const TDialogDriver user({[](QDialog& form) {
                                  form.activateWindow();
                                  ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                                  TypeKeys(form, "Ann↵called↵at noon");
                                  PressButton(form, "OK");
                                  PressKey(form, Qt::Key_PageDown);
                                  TypeKeys(form, "⇥a record");
                                  PressButton(form, "OK");
                              },
                              Pressing("No"), Pressing("No")});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select name, note from t"), ElementsAre("Ann|called", "at noon|a record"));
}

TEST_F(Viewers, OneFieldIsFilledInFromRecordToRecord)
{
    Open("create table t(id integer primary key, name text, city varchar(20), phone text);"
         "insert into t values (1, 'Ann', null, '1'), (2, 'Ben', null, '2'), (3, 'Cem', null, '3')");
    const TStep edit = [](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "Rome↵");
        PressKey(form, Qt::Key_PageDown);
        TypeKeys(form, "Oslo↵↵");
        // Behind the last field.
        TypeKeys(form, "B");
        TypeKeys(form, "Bari");
        PressButton(form, "OK");
    };
    const TDialogDriver user({edit, [](QDialog& question) { PressButton(question, "Yes"); }});
    TfrmRecordEditor(Rows()).Execute("city");
    EXPECT_THAT(Stored("select name, city, phone from t"), ElementsAre("Ann|Rome|1", "Ben|Oslo|2", "Cem|Bari|3"));
}

TEST_F(Viewers, ANewRecordThatWasBegunInTheGridGoesOnInTheRecordEditor)
{
    Open("create table t(id integer primary key, name text not null, phone text)");
    Rows().Append();
    Field("name").SetAsString("Tina");
    const TDialogDriver user({TypingAndOk("49")});
    TfrmRecordEditor(Rows()).Execute("phone");
    EXPECT_THAT(Stored("select * from t"), ElementsAre("1|Tina|49"));
}

TEST_F(Viewers, CancelAsksBeforeItDropsANewRecordThatWasBegunInTheGrid)
{
    Open("create table t(name text)");
    Rows().Append();
    Field("name").SetAsString("Otto");
    const TDialogDriver user({[](QDialog& form) {
                                  PressButton(form, "Cancel");
                                  PressKey(form, Qt::Key_Escape);
                                  PressButton(form, "OK");
                              },
                              Pressing("No"), Pressing("No")});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select name from t"), ElementsAre("Otto"));
}

TEST_F(Viewers, WhoeverHasAddedToATextAddsToTheNextRecordsToo)
{
    Open("create table t(name text, advice text); insert into t values ('Ann', 'Rest'), ('Ben', 'Return'), ('Cem', "
         "'Walk')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        Click(EditorOf(form, "advice"));
        for (const char* keys : {" (called)", "(no answer)", "!"}) {
            TypeKeys(form, keys);
            PressKey(form, Qt::Key_PageDown);
        }
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select advice from t"), ElementsAre("Rest (called)", "Return(no answer)", "Walk!"));
}

TEST_F(Viewers, ItAsksBeforeAWordIsAddedToTheNextRecordsTextToo)
{
    const std::tuple<const char*, QStringList> cases[] = {
        {"Yes", {"Skultuna", "Surahammar Sala", "Kolva Dingtuna"}},
        {"No", {"Skultuna", "Sala", "Dingtuna"}},
    };
    for (const auto& [answer, towns] : cases) {
        SCOPED_TRACE(answer);
        Open("create table t(town text); insert into t values ('Skultun'), ('Surahammar'), ('Kolva')");
        const TDialogDriver user({[](QDialog& form) {
                                      form.activateWindow();
                                      ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                                      Click(EditorOf(form, "town"));
                                      PressKey(form, Qt::Key_End);
                                      TypeKeys(form, "a");
                                      PressKey(form, Qt::Key_PageDown);
                                      TypeKeys(form, "Sala");
                                      PressKey(form, Qt::Key_PageDown);
                                      TypeKeys(form, "Dingtuna");
                                      PressButton(form, "OK");
                                  },
                                  Pressing(answer)});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_EQ(Stored("select * from t"), towns);
    }
}

TEST_F(Viewers, ATextThatNeedsBackspaceIsMendedAndTheNextOneReplaced)
{
    const std::tuple<const char*, const char*, const char*, QStringList> cases[] = {
        {"the last digit of each", "←9", "←8", {"119", "228", "338"}},
        {"one digit, and then whole numbers", "←9", "777", {"119", "777", "777"}},
        {"each emptied first", "←←←999", "←888", {"999", "888", "888"}},
        {"the same, with a typing mistake", "←←←998←9", "←888", {"999", "888", "888"}},
        {"the first digits of the others", "←9", "⇤→←8", {"119", "822", "833"}},
        {"the first digit, and then whole numbers", "⇤→←9", "←777", {"911", "777", "777"}},
    };
    for (const auto& [what, first, next, rows] : cases) {
        SCOPED_TRACE(what);
        Open("create table t(phone text); insert into t values ('111'), ('222'), ('333')");
        const TDialogDriver user({[first = first, next = next](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            Click(EditorOf(form, "phone"));
            PressKey(form, Qt::Key_End);
            const auto type = [&](const QString& keys) {
                for (const QChar key : keys)
                    key == u'←'   ? PressKey(form, Qt::Key_Backspace)
                    : key == u'⇤' ? PressKey(form, Qt::Key_Home)
                    : key == u'→' ? PressKey(form, Qt::Key_Right)
                                  : TypeKeys(form, QString(key));
            };
            type(first);
            for (int record = 1; record < 3; ++record) {
                PressKey(form, Qt::Key_PageDown);
                type(next);
            }
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_EQ(Stored("select * from t"), rows);
    }
}

TEST_F(Viewers, TheNextRecordBeginsInTheFieldThatWasClickedLast)
{
    Open("create table t(phone varchar(20), finding varchar(20)); insert into t values ('1', 'a'), ('2', 'b')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        for (const char* field : {"phone", "finding"}) {
            Click(EditorOf(form, field));
            TypeKeys(form, "x");
        }
        PressKey(form, Qt::Key_PageDown);
        TypeKeys(form, " well");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("1x|ax", "2|b well"));
}

TEST_F(Viewers, AFieldThatWasOnlyClickedIsNoPlaceToBegin)
{
    Open("create table t(phone varchar(20), finding varchar(20)); insert into t values ('1', 'a'), ('2', 'b')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "199");
        Click(EditorOf(form, "finding"));
        PressKey(form, Qt::Key_PageDown);
        TypeKeys(form, "299");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("199|a", "299|b"));
}

TEST_F(Viewers, ARecordThatNeededMoreIsNoNewWayToBegin)
{
    Open("create table t(fee integer, paid boolean); insert into t values (1, 0), (2, 0), (3, 0)");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, " ");
        PressKey(form, Qt::Key_PageDown);
        Click(EditorOf(form, "fee"));
        TypeKeys(form, "0⇥ ");
        PressKey(form, Qt::Key_PageDown);
        TypeKeys(form, " ");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows(), tkNextField, {.JoinedFields = {"fee"}}).Execute("paid");
    EXPECT_THAT(Stored("select * from t"), ElementsAre("1|1", "20|1", "3|1"));
}

TEST_F(Viewers, AYesInANoteDoesNotPutTheNextCardIntoOneField)
{
    Open("create table t(name text, city text, note text); insert into t values ('Ann', 'Rome', 'a' || char(10) || "
         "'b')");
    const TStep type = [](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "⇥⇥c↵");
        form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
        TypeKeys(form, "Ben↵");
        TypeKeys(form, "Oslo");
        PressButton(form, "OK");
    };
    const TDialogDriver user({type, Pressing("Yes"), Pressing("No")});
    TfrmRecordEditor(Rows(), tkAsk).Execute();
    EXPECT_THAT(Stored("select name, city from t"), ElementsAre("Ann|Rome", "Ben|Oslo"));
}

TEST_F(Viewers, WhatIsTypedBehindANewRecordReplacesNoStoredOne)
{
    const std::tuple<const char*, TNavigatorButton, QStringList> cases[] = {
        {"back from the record before", nbNext, {"Ann|1", "Ben|2", "Cem|3"}},
        {"behind one that was cancelled", nbCancel, {"Ann|1", "Cem|3"}},
        {"behind one that was deleted", nbDelete, {"Ann|1", "Cem|3"}},
    };
    for (const auto& [where, button, rows] : cases) {
        SCOPED_TRACE(where);
        Open("create table t(name varchar(20), phone varchar(20)); insert into t values ('Ann', '1')");
        const TStep type = [&, button = button](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            const auto& navigator = *form.findChild<TZentDBNavigator*>();
            navigator.GetButton(nbAppend).click();
            TypeKeys(form, "Ben⇥2");
            if (button == nbNext) {
                PressKey(form, Qt::Key_Tab);
                navigator.GetButton(nbPrior).click();
            }
            navigator.GetButton(button).click();
            TypeKeys(form, "Cem⇥3");
            PressButton(form, "OK");
        };
        const TDialogDriver user = button == nbDelete ? TDialogDriver({type, Pressing("Yes")}) : TDialogDriver({type});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_EQ(Stored("select * from t"), rows);
    }
}

TEST_F(Viewers, NextBehindANewRecordAmongTheOthersBeginsTheNextOfThem)
{
    Open("create table t(name text, phone text); insert into t values ('Ann', '1'), ('Zoe', '9')");
    Rows().Last();
    const TDialogDriver user({[](QDialog& form) {
        const auto& navigator = *form.findChild<TZentDBNavigator*>();
        navigator.GetButton(nbInsert).click();
        TypeKeys(form, "Ben⇥2");
        navigator.GetButton(nbNext).click();
        TypeKeys(form, "Cem⇥3");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|1", "Zoe|9", "Ben|2", "Cem|3"));
}

TEST_F(Viewers, WhatIsTypedBehindOKIsAnotherRecord)
{
    Open("create table t(name text, phone text); insert into t values ('Ann', '1')");
    const TDialogDriver user({[](QDialog& form) {
        form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
        TypeKeys(form, "Ben⇥2");
        form.findChild<TZentDBNavigator*>()->GetButton(nbPost).click();
        PressButton(form, "OK");
    }});
    Program.Trigger("acRecordEditor");
    TypeKeys(Program.Form(), "Cem⇥3⇥");
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|1", "Ben|2", "Cem|3"));
}

TEST_F(Viewers, OneRecordTooFarIsNoNewPlaceToBegin)
{
    Open("create table t(name varchar(20), phone varchar(20)); insert into t values ('Ann', '1'), ('Ben', '2')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        for (const char* phone : {"11", "22"}) {
            TypeKeys(form, phone);
            PressKey(form, Qt::Key_PageDown);
        }
        PressKey(form, Qt::Key_PageUp);
        TypeKeys(form, "23");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute("phone");
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|11", "Ben|23"));
}

TEST_F(Viewers, WhoeverMendsTheRecordBeforeAStoredOneGoesOnAsBefore)
{
    Open(
        "create table t(name varchar(20), phone varchar(20)); insert into t values ('a', '1'), ('b', '2'), ('c', '3'), "
        "('d', '4')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        for (const char* keys : {"Anna⇥11", "Berta⇥22"}) {
            TypeKeys(form, keys);
            PressKey(form, Qt::Key_PageDown);
        }
        PressKey(form, Qt::Key_PageUp);
        TypeKeys(form, "Bertha");
        // Of the next one the name is right, and he looks back before he comes to the number.
        PressKey(form, Qt::Key_PageDown);
        PressKey(form, Qt::Key_Tab);
        PressKey(form, Qt::Key_PageUp);
        PressKey(form, Qt::Key_PageDown);
        TypeKeys(form, "33");
        PressKey(form, Qt::Key_PageDown);
        TypeKeys(form, "Dora");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows(), tkNextField, {.FirstFields = {{"name", "phone"}}}).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Anna|11", "Bertha|22", "c|33", "Dora|4"));
}

TEST_F(Viewers, ItAsksWhichFieldIsMeantBehindARecordThatNeededSeveralValues)
{
    const std::tuple<const char*, const char*, QStringList> cases[] = {
        {"Yes", "Ben", {"Ann|11|sick", "Ben|2|b", "Ben|3|c"}},
        {"No", "late", {"Ann|11|sick", "|2|late", "c|3|late"}},
        // A whole card is meant as it was typed.
        {"", "Ben⇥22", {"Ann|11|sick", "Ben|22|b", "Ben|22|c"}},
    };
    for (const auto& [answer, keys, rows] : cases) {
        Open("create table t(name text, phone text, notes text);"
             "insert into t values ('a', '1', null), ('-', '-', '-'), (null, '2', 'b'), ('c', '3', 'c')");
        const TStep type = [answer = answer, keys = keys](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            const auto goOn = [&] { form.findChild<TZentDBNavigator*>()->GetButton(nbNext).click(); };
            TypeKeys(form, "Ann⇥11⇥sick");
            goOn();
            // This one needs nothing.
            goOn();
            TypeKeys(form, keys);
            goOn();
            if (answer == QString("No")) {
                TypeKeys(form, keys);
                goOn();
            }
            TypeKeys(form, keys);
            PressButton(form, "OK");
        };
        const TDialogDriver user = *answer ? TDialogDriver({type, Pressing(answer)}) : TDialogDriver({type});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_EQ(Stored("select * from t where name is not '-'"), rows);
    }
}

TEST_F(Viewers, ItAsksWhichFieldIsMeantWhereTabHasLedToTheValueAndLeadsOnAgain)
{
    Open("create table t(name text, phone text, mail text);"
         "insert into t values ('Ann', '1', null), ('Ben', '2', null), ('Cem', '3', null)");
    const TDialogDriver user({[](QDialog& form) {
                                  form.activateWindow();
                                  ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                                  TypeKeys(form, "⇥11");
                                  PressKey(form, Qt::Key_PageDown);
                                  TypeKeys(form, "⇥22");
                                  PressKey(form, Qt::Key_PageDown);
                                  TypeKeys(form, "22");
                                  PressKey(form, Qt::Key_PageDown);
                                  TypeKeys(form, "33");
                                  PressButton(form, "OK");
                              },
                              Pressing("No")});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|11|", "Ben|22|", "Cem|33|"));
}

TEST_F(Viewers, WhoeverFillsInOneFieldIsNotAskedBehindARecordThatNeededMore)
{
    Open("create table t(name text, phone text);"
         "insert into t values ('a', null), ('b', null), ('c', null), ('d', null), ('e', null)");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        for (const char* keys : {"Ann", "Ada", "Ben⇥22", "Cem", "Dan"}) {
            TypeKeys(form, keys);
            keys == QString("Dan") ? PressButton(form, "OK") : PressKey(form, Qt::Key_PageDown);
        }
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|", "Ada|", "Ben|22", "Cem|", "Dan|"));
}

TEST_F(Viewers, ItAsksBeforeARemarkTakesThePlaceOfOneWordOrANumber)
{
    const std::tuple<const char*, const char*, const char*, const char*, const char*> cases[] = {
        {"remarks", "Asthma", "Has a pump", "Yes", "Asthma, Has a pump"},
        {"remarks", "Asthma", "Has a pump", "No", "Has a pump"},
        {"phone", "07580 919815", "or 07700 900555", "Yes", "07580 919815, or 07700 900555"},
    };
    for (const auto& [field, former, typed, answer, stored] : cases) {
        Open(Format("create table t(%s text); insert into t values ('%s')", field, former));
        const TDialogDriver user({[typed = typed](QDialog& form) {
                                      form.activateWindow();
                                      ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                                      TypeKeys(form, typed);
                                      PressButton(form, "OK");
                                  },
                                  Pressing(answer)});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_THAT(Stored("select * from t"), ElementsAre(stored));
    }
}

TEST_F(Viewers, ItAsksWhetherAValueThatAClickHasOnlySetTheCursorIntoIsReplaced)
{
    const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
        {"town", "Modena", "No", "Modena|4"},  {"town", "Modena", "Yes", "MaranelloModena|4"},
        {"stock", "3", "No", "Maranello|3"},   {"stock", "3", "Yes", "Maranello|43"},
        {"town", "s", "", "Maranellos|4"},     {"town", " Modena", "", "Maranello Modena|4"},
        {"stock", "\b45", "", "Maranello|45"},
    };
    for (const auto& [field, typed, answer, row] : cases) {
        Open("create table t(town text, stock int); insert into t values ('Maranello', 4)");
        const TStep type = [field = field, typed = typed, answer = answer](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            Click(EditorOf(form, field));
            PressKey(form, Qt::Key_End);
            TypeKeys(form, typed);
            PressButton(form, "OK");
            // The former value is back, and selected.
            if (answer == QString("No")) {
                TypeKeys(form, typed);
                PressButton(form, "OK");
            }
        };
        const TDialogDriver user = *answer ? TDialogDriver({type, Pressing(answer)}) : TDialogDriver({type});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_THAT(Stored("select * from t"), ElementsAre(row));
    }
}

TEST_F(Viewers, ItAsksWhichFieldIsMeantBehindARecordThatNeededOnlyAnother)
{
    Open("create table t(phone text, mail text); insert into t values ('1', 'a'), ('2', 'b'), ('3', 'c'), (null, 'd')");
    const TDialogDriver user({[](QDialog& form) {
                                  form.activateWindow();
                                  ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                                  for (const char* keys : {"11", "22", "⇥cc"}) {
                                      TypeKeys(form, keys);
                                      PressKey(form, Qt::Key_PageDown);
                                  }
                                  TypeKeys(form, "dd");
                                  PressButton(form, "OK");
                                  TypeKeys(form, "dd");
                                  PressButton(form, "OK");
                              },
                              Pressing("No")});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("11|a", "22|b", "3|cc", "|dd"));
}

TEST_F(Viewers, ItAsksBeforeANumberTakesThePlaceOfANameInTheNextRecord)
{
    // Of the second record he has mended the name too, and the next number goes there.
    const std::pair<const char*, QStringList> cases[] = {{"Yes", {"Ann|0777", "Bea|20222", "0778|30333"}},
                                                         {"No", {"Ann|0777", "Bea|20222", "Cid|0778"}}};
    for (const auto& [answer, rows] : cases) {
        Open("create table t(name text, phone text);"
             "insert into t values ('Ann', '10111'), ('Ben', '20222'), ('Cem', '30333')");
        const TStep type = [answer = answer](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            TypeKeys(form, "⇥0777");
            PressKey(form, Qt::Key_PageDown);
            Click(EditorOf(form, "name"));
            PressKey(form, Qt::Key_A, Qt::ControlModifier);
            TypeKeys(form, "Bea");
            PressKey(form, Qt::Key_PageDown);
            TypeKeys(form, "0778");
            PressButton(form, "OK");
            // The former name is back, and selected.
            if (answer == QString("No")) {
                TypeKeys(form, "Cid⇥0778");
                PressButton(form, "OK");
            }
        };
        const TDialogDriver user({type, Pressing(answer)});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_EQ(Stored("select * from t"), rows);
    }
}

TEST_F(Viewers, WhoeverMendsTheRecordBeforeANewOneStaysInHisFieldThereAndBack)
{
    Open("create table t(name varchar(20), phone varchar(20), city varchar(20));"
         "insert into t values ('Ann', '1', 'Bonn')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
        TypeKeys(form, "Ben⇥2");
        PressKey(form, Qt::Key_PageUp);
        TypeKeys(form, "11");
        // And mends another field there, and looks again.
        Click(EditorOf(form, "city"));
        TypeKeys(form, "!");
        for (const Qt::Key key : {Qt::Key_PageDown, Qt::Key_PageUp, Qt::Key_PageDown})
            PressKey(form, key);
        TypeKeys(form, "2⇥Kiel↵Cem");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|11|Bonn!", "Ben|22|Kiel", "Cem||"));
}

TEST_F(Viewers, AnEmptyLineBehindTheLastFieldPressesNoOk)
{
    Open("create table t(name text, note text); insert into t values ('Ann', 'one')");
    const TDialogDriver user({[](QDialog& form) {
                                  form.activateWindow();
                                  ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                                  TypeKeys(form, "↵, two↵↵t");
                                  TypeKeys(form, " three");
                                  PressButton(form, "OK");
                              },
                              Pressing("No")});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|one, two three"));
}

TEST_F(Viewers, EnterPressesOkAtOnceWhereTabHasLed)
{
    Open("create table t(name varchar(20)); insert into t values ('Ann')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "Ben⇥↵");
        EXPECT_FALSE(form.isVisible());
    }});
    TfrmRecordEditor(Rows()).Execute("name");
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ben"));
}

TEST_F(Viewers, EnterEndsANewRecordBehindItsLastTextAlsoWhereAPictureFollows)
{
    Open("create table t(id integer primary key, name text, note text, photo blob)");
    Rows().Append();
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "Ann⇥one↵Ben⇥two");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select name, note from t"), ElementsAre("Ann|one", "Ben|two"));
}

TEST_F(Viewers, TheRecordEditorTellsWhatEnterDoesInAClickedText)
{
    Open("create table t(note text); insert into t values ('one' || char(10) || 'two')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        Click(EditorOf(form, "note"));
        EXPECT_TRUE(std::ranges::any_of(form.findChildren<QLabel*>(), [](const QLabel* label) {
            return label->text().startsWith("Enter begins another line");
        }));
        PressButton(form, "Cancel");
    }});
    TfrmRecordEditor(Rows()).Execute();
}

TEST_F(Viewers, AClickOnALabelOfTheRecordEditorMeansItsField)
{
    Open("create table t(name varchar(20), n integer); insert into t values ('Tom Brown', 1)");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        QWidget* row = EditorOf(form, "n").parentWidget()->parentWidget();
        QTest::mouseClick(row->findChild<QLabel*>(), Qt::LeftButton, {}, QPoint(1, 1));
        TypeKeys(form, "25");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Tom Brown|25"));
}

TEST_F(Viewers, EnterLeadsOnFromAFieldOfOneLineWhileShiftIsStillHeld)
{
    Open("create table t(state varchar(9), city varchar(9))");
    Rows().Append();
    const TDialogDriver user({[](QDialog& form) {
        TypeKeys(form, "CA");
        PressKey(form, Qt::Key_Return, Qt::ShiftModifier);
        TypeKeys(form, "Fresno");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("CA|Fresno"));
}

TEST_F(Viewers, TypingBehindARecordWhoseTableIsGoneDoesNothing)
{
    Open("create table t(a text); insert into t values ('x')");
    const TDialogDriver user({[this](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        Rows().Close();
        TypeKeys(form, "⇥y");
        EXPECT_TRUE(form.isActiveWindow()) << "no next record to offer";
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
}

TEST_F(Viewers, TheNextRecordIsNotLookedForWhereTheTableGoesDuringTheQuestion)
{
    Open("create table t(a text); insert into t values ('x')");
    const TDialogDriver user({[](QDialog& form) {
                                  form.activateWindow();
                                  ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                                  TypeKeys(form, "⇥y");
                                  PressButton(form, "OK");
                              },
                              [this](QDialog& question) {
                                  Rows().Close();
                                  PressButton(question, "Yes");
                              }});
    TfrmRecordEditor(Rows()).Execute("a");
}

TEST_F(Viewers, ANewRecordBeginsBehindItsNumberAlsoWhileAnotherProgramWrites)
{
    Open("create table t(id integer primary key, name text); insert into t values (1, 'Ann')");
    const TOtherProgram lock(File, "begin exclusive;");
    const TDialogDriver user({[](QDialog& form) {
        form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
        EXPECT_EQ(form.focusWidget(), &EditorOf(form, "name"));
        PressButton(form, "Cancel");
    }});
    TfrmRecordEditor(Rows()).Execute("name");
}

TEST_F(Viewers, ANewRecordWhoseColumnsAreAllHiddenHasNoFieldToLeave)
{
    Open("create table t(a text)");
    for (TField* field : Rows().GetFields())
        field->SetVisible(false);
    Rows().Append();
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        PressKey(form, Qt::Key_Tab);
        PressButton(form, "Cancel");
    }});
    TfrmRecordEditor(Rows()).Execute();
}

TEST_F(Viewers, ADoubleClickInTheRecordEditorTakesTheWholeNumber)
{
    Open("create table t(stock real); insert into t values (18.75)");
    const TDialogDriver user({[](QDialog& form) {
        QWidget& field = EditorOf(form, "stock");
        QTest::mouseDClick(&field, Qt::LeftButton);
        QTest::keyClicks(&field, "20");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select stock from t"), ElementsAre("20.0"));
}

TEST_F(Viewers, F2CtrlEnterAndABlankAddToATextInTheRecordEditor)
{
    Open("create table t(name varchar(20), n integer, note text, last text); insert into t values ('Ann', 21, 'one', "
         "'x')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        for (const char* added : {"a", "5"}) {
            PressKey(form, Qt::Key_F2);
            TypeKeys(form, QString(added) + "⇥");
        }
        PressKey(form, Qt::Key_Return, Qt::ControlModifier);
        TypeKeys(form, "two⇥ y");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select name, n, replace(note, char(10), '/'), last from t"),
                ElementsAre("Anna|215|one/two|x y"));
}

TEST_F(Viewers, PageDownAndCtrlFLeadToOtherRecordsInTheRecordEditor)
{
    Open("create table t(name text, n integer); insert into t values ('Ann', 1), ('Ben', 2), ('Cem', 3)");
    const TStep search = [](QDialog& dialog) {
        QTest::keyClicks(dialog.focusWidget(), "Cem");
        PressButton(dialog, "OK");
    };
    const TStep edit = [](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "⇥7");
        PressKey(form, Qt::Key_PageDown);
        TypeKeys(form, "8");
        PressKey(form, Qt::Key_F, Qt::ControlModifier);
        TypeKeys(form, "9");
        PressKey(form, Qt::Key_PageDown);
        TypeKeys(form, "Dan⇥6");
        PressButton(form, "OK");
    };
    const TDialogDriver user({edit, search});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|7", "Ben|8", "Cem|9", "Dan|6"));
}

TEST_F(Viewers, TheNextRecordsValueIsReplacedBeforeTheRecordEditorIsActiveAgain)
{
    Open("create table t(name varchar(20), n integer); insert into t values ('Ann', 1), ('Ben', 2), ('Cem', 3)");
    for (const char* field : {"name", "n"}) {
        const TDialogDriver user({[](QDialog& form) {
            QWidget other;
            other.show();
            other.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return other.isActiveWindow(); }));
            form.findChild<TZentDBNavigator*>()->GetButton(nbNext).click();
            TypeKeys(form, "7");
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute(field);
    }
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|1", "7|2", "Cem|7"));
}

TEST_F(Viewers, TextBehindTheLastValueOfARecordPressesNoOk)
{
    Open("create table t(id integer primary key, name varchar(20), n integer);"
         "insert into t values (1, 'Ann', 1), (2, 'Ben', 2)");
    const TStep edit = [](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "Anna⇥3⇥C");
        TypeKeys(form, "Carl Cox⇥4");
        PressButton(form, "OK");
    };
    const TDialogDriver user({edit, [](QDialog& question) { PressButton(question, "Yes"); }});
    TfrmRecordEditor(Rows(), tkNextField, {.FirstFields = {{"name", "n"}}}).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("1|Anna|3", "2|Carl Cox|4"));
}

TEST_F(Viewers, PageUpInALongNoteOfTheRecordEditorStaysInIt)
{
    Open("create table t(id integer primary key, note text);"
         "insert into t(note) values ('first'), (replace(hex(zeroblob(30)), '00', 'line' || char(10)))");
    Rows().Last();
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        PressKey(form, Qt::Key_PageUp);
        TypeKeys(form, "x");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select id from t where note like '%x%'"), ElementsAre("2"));
}

TEST_F(Viewers, TabReplacesATextInTheRecordEditorAndAddsToANote)
{
    Open("create table t(id integer primary key, name text, phone text, note text, paid text);"
         "insert into t values (1, 'Lee', '5243 1190', 'one' || char(10) || 'two', 'in cash, late')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "Lang⇥5243 1191⇥ three⇥");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select name, phone, replace(note, char(10), '/'), paid from t"),
                ElementsAre("Lang|5243 1191|one/two three|in cash, late"));
}

TEST_F(Viewers, AShortRemarkIsAddedToAndEmptiedByDelete)
{
    const std::pair<std::function<void(QDialog&)>, const char*> cases[] = {
        {[](QDialog& form) { TypeKeys(form, "Sleeps badly"); }, "Has a dog Sleeps badly"},
        {[](QDialog& form) { PressKey(form, Qt::Key_Delete); }, ""},
    };
    for (const auto& [type, remark] : cases) {
        Open("create table t(name text, remarks text, memory text);"
             "insert into t values ('Cable with two plugs', 'Has a dog', '4 GB');"
             "insert into t(name) values ('Table'), ('Desk'), ('Chair'), ('Shelf')");
        const TDialogDriver user({[type = type](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            TypeKeys(form, "Lamp⇥");
            type(form);
            TypeKeys(form, "⇥64 GB");
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_THAT(Stored("select * from t where rowid = 1"), ElementsAre(Format("Lamp|%s|64 GB", remark)));
    }
}

TEST_F(Viewers, TheNavigatorOfTheRecordEditorKeepsValuesApartToo)
{
    Open("create table t(id integer primary key, name text, price int); insert into t values (1, 'a', 5), (2, 'b', 6)");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        const auto& navigator = *form.findChild<TZentDBNavigator*>();
        TypeKeys(form, "x");
        navigator.GetButton(nbNext).click();
        TypeKeys(form, "y⇥7");
        navigator.GetButton(nbPrior).click();
        TypeKeys(form, "8");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows(), tkNextField, {.FirstFields = {{"name", "price"}}}).Execute();
    EXPECT_THAT(Stored("select name, price from t"), ElementsAre("8|5", "y|7"));
}

TEST_F(Viewers, ALineBreakTypedBehindATextIsNoPartOfIt)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"''", "Ann Lee↵", "Ann Lee"},   {"null", "a↵b↵↵", "a\nb"},        {"'a'", "↵", "a"},
        {"'a' || char(10)", "↵", "a\n"}, {"'a' || char(10)", "b", "a\nb"}, {"'a' || char(13, 10)", "b↵", "a\r\nb\r\n"}};
    for (const auto& [former, keys, stored] : cases) {
        Open(Format("create table t(b text, a text); insert into t values (%s, %s)", former, former));
        const TStep typing = [keys = keys](QDialog& form) {
            PressKey(form, Qt::Key_End, Qt::ControlModifier);
            TypeKeys(form, keys);
            PressButton(form, "OK");
        };
        const TStep typingInForm = [&](QDialog& form) {
            form.activateWindow();
            ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
            Click(EditorOf(form, "a"));
            typing(form);
        };
        const TDialogDriver user({typingInForm, typing});
        TfrmRecordEditor(Rows(), tkNewLine, {.EnterKeyInNames = tkNewLine}).Execute();
        PressEditButton("b");
        EXPECT_THAT(Stored("select hex(a), hex(b) from t"), ElementsAre(Hex(stored) + '|' + Hex(stored))) << former;
    }
}

TEST_F(Viewers, TheRecordEditorWritesOnlyWhatWasChangedAndKeepsTheInputWhenPostingFails)
{
    Open("create table t(n integer check (n <> 13), odd integer, d date, name varchar(20), ok boolean, any);"
         "insert into t values (1, 'n/a', 'soon', 'a' || char(13), null, 7)");
    const THandledFailures failures;
    const TDialogDriver user({[&](QDialog& form) {
        EXPECT_EQ(form.findChild<QGroupBox*>()->title(), "Record 1");
        EXPECT_EQ(EditorOf(form, "odd").property("text"), "n/a");
        EXPECT_EQ(EditorOf(form, "d").property("text"), "soon");
        QTest::keyClicks(&EditorOf(form, "name"), "b");
        static_cast<QCheckBox&>(EditorOf(form, "ok")).click();
        Retype(form, "any", "8");
        for (const char* refused : {"x", "13"}) {
            Retype(form, "n", refused);
            PressButton(form, "OK");
            EXPECT_TRUE(form.isVisible());
            EXPECT_EQ(EditorOf(form, "n").property("text"), refused);
            // Keys count again once the user has been told.
            ProcessEvents();
        }
        Retype(form, "n", "2");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_EQ(failures.Messages().size(), 2);
    EXPECT_FALSE(Rows().IsEditing());
    EXPECT_THAT(Stored("select n, odd, d, hex(name), quote(ok), quote(any) from t"),
                ElementsAre("2|n/a|soon|62610D|1|8"));
}

TEST_F(Viewers, WriteOnlyToTheRecordThatTheyShow)
{
    const char* const changes[] = {"delete from t where id = 1",
                                   "delete from t where id = 1; insert into t values (1, 'theirs')"};
    for (const char* change : changes) {
        Open("create table t(id integer primary key, s text); insert into t values (1, 'one'), (2, 'two')");
        const QStringList after = [&] {
            const THandledFailures failures;
            const TDialogDriver user({[&](QDialog& viewer) {
                QTest::keyClicks(viewer.focusWidget(), "mine");
                RunShell(File, QString(change) + ';');
                Rows().Refresh();
                PressButton(viewer, "OK");
                EXPECT_TRUE(viewer.isVisible()) << change;
                PressButton(viewer, "Cancel");
            }});
            TfrmMemoView::EditText(&Field("s"));
            return Stored("select s from t");
        }();
        EXPECT_FALSE(after.join(u'|').contains("mine")) << change;
    }
}

TEST_F(Viewers, EscAndTheCloseBoxAskBeforeTypedTextIsDropped)
{
    struct TCase {
        void (*Edit)(TField*);
        QString UndoingKeys;
    };
    const auto editRecord = [](TField* field) { TfrmRecordEditor(*field->GetDataSet()).Execute(); };
    const auto editNewRecord = [](TField* field) {
        field->GetDataSet()->Append();
        TfrmRecordEditor(*field->GetDataSet()).Execute();
    };
    const TCase cases[] = {{TfrmMemoView::EditText, "Backspace"},
                           {TfrmBlobView::EditBlob, "Home 6"},
                           {editRecord, "Ctrl+Z"},
                           {editNewRecord, "Backspace"}};
    Open("create table t(a text); insert into t values ('old')");
    for (const TCase& each : cases) {
        for (const TStep& leave : {Pressing(Qt::Key_Escape), Closing()}) {
            const TStep typeAndLeave = [&](QDialog& form) {
                QTest::keyClicks(form.focusWidget(), "1");
                leave(form);
                EXPECT_TRUE(form.isVisible());
                leave(form);
            };
            const TStep undoAndLeave = [&](QDialog& form) {
                QTest::keyClicks(form.focusWidget(), "1");
                for (const QString& key : each.UndoingKeys.split(u' '))
                    QTest::keySequence(form.focusWidget(), QKeySequence(key));
                leave(form);
            };
            const TStep typeAndCancel = [](QDialog& form) {
                QTest::keyClicks(form.focusWidget(), "1");
                PressButton(form, "Cancel");
            };
            const TDialogDriver user(
                {typeAndLeave, Pressing("No"), Pressing("Yes"), undoAndLeave, leave, typeAndCancel});
            for (int opened = 0; opened < 4; ++opened)
                each.Edit(&Field("a"));
            EXPECT_THAT(Stored("select a from t"), ElementsAre("old"));
        }
    }
}

TEST_F(Viewers, AutoChoosesByContentAndTheCloseBoxDropsWhatAViewerWrote)
{
    Open(Format("create table t(a blob); insert into t values (x'%s'), (x''), (x'c3a9'), ('plain')", Hex(Png(8))));
    QStringList captions;
    const TStep note = [&](QDialog& viewer) {
        captions.append(viewer.windowTitle());
        PressButton(viewer, "Clear");
        PressButton(viewer, "OK");
    };
    const TStep openAndClose = [](QDialog& form) {
        PressButton(form, "Auto");
        form.close();
    };
    const auto edit = [&](std::initializer_list<TStep> steps) {
        const TDialogDriver user(steps);
        TfrmRecordEditor(Rows()).Execute();
        Rows().Next();
    };
    const QStringList before = Stored("select quote(a) from t");
    edit({openAndClose, note, Pressing("Yes")});
    edit({openAndClose, note}); // had no bytes to clear
    edit({openAndClose, note, Pressing("Yes")});
    edit({openAndClose, note, Pressing("Yes")});
    EXPECT_THAT(captions, ElementsAre("Image Editor: a", "Hex Editor: a", "Hex Editor: a", "Text Editor: a"));
    EXPECT_EQ(Stored("select quote(a) from t"), before);
}

TEST(HexEditor, OverwritesInsertsDeletesAndPastes)
{
    TZentHexEditor editor;
    ShowActive(editor);
    const QByteArray source = QByteArray::fromHex("001122");
    editor.SetAsBytes(source);
    const auto after = [&](const QString& keys) {
        for (const QString& key : keys.split(u' '))
            QTest::keySequence(&editor, QKeySequence(key));
        return Hex(editor.GetAsBytes());
    };
    EXPECT_EQ(after("Backspace A G B C"), "ABC122");
    EXPECT_EQ(after("Right Ins 7 8"), "ABC17822");
    EXPECT_EQ(after("Shift+Home Ctrl+X Ctrl+End Ctrl+V"), "22ABC178");
    EXPECT_EQ(after("Del Backspace Tab Z"), "22ABC17A");
    editor.ReadOnly = true;
    EXPECT_EQ(after("Ctrl+A Del Z Ctrl+V"), "22ABC17A");
    EXPECT_EQ(Hex(source), "001122");
}

TEST(RichEdit, OpensAClickedLinkButNoOtherAddress)
{
    const TOpenedUrls web("https");
    const TOpenedUrls files("file");
    TZentRichEdit edit;
    edit.SetText("see https://example.org/a.\nfile:///bin/sh");
    ShowActive(edit);
    ProcessEvents();
    for (const int position : {1, 12, 32}) {
        QTextCursor place(edit.document());
        place.setPosition(position);
        QTest::mouseClick(edit.viewport(), Qt::LeftButton, {}, edit.cursorRect(place).center());
    }
    EXPECT_TRUE(web.Urls == QList{QUrl("https://example.org/a")});
    EXPECT_TRUE(files.Urls.isEmpty());
}
