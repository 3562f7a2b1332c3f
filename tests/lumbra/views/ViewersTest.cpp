#include "lumbra/shell/run/ProgramRun.h"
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
                                  for (const char* button : {"Load", "Load", "Save", "Save", "Save"})
                                      PressButton(dialog, button);
                                  EXPECT_ANY_THROW(static_cast<TFieldViewer&>(dialog).LoadFromFile(folder.Path()));
                                  PressButton(dialog, "OK");
                              },
                              Naming(folder.Write("good.png", Png(8))),
                              Naming(folder.Write("cut.png", Png(9).left(50))), Naming(folder.Path("taken.jpg")),
                              Pressing("No"), Naming(folder.Path("new.jpg")), Naming(folder.Path("27.12.2026"))});
    TfrmImageView::EditImage(&Field("a"));
    EXPECT_THAT(failures.Messages(), ElementsAre(folder.Path("cut.png") + " is no picture, or a damaged one"));
    EXPECT_EQ(folder.Read("taken.png"), "mine");
    EXPECT_EQ(folder.Read("new.png"), Png(8));
    EXPECT_EQ(folder.Read("27.12.2026.png"), Png(8));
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

TEST_F(Viewers, EachKeyOfTheRecordEditorDoesTheSameWhateverTheTextsAre)
{
    struct TCase {
        const char* Keys;
        /// What the records hold then, "*" standing for the former text.
        QStringList Records;
    };
    const TCase cases[] = {
        {"Sala", {"Sala|*|*", "*|*|*"}},
        {"⇥⇤Sala", {"Sala|*|*", "*|*|*"}},
        {"Sala⇥Arboga", {"Sala|Arboga|*", "*|*|*"}},
        {"Sala↵Arboga", {"Sala|Arboga|*", "*|*|*"}},
        // The second field is a box.
        {"⇥Sala↵Arboga", {"*|Sala/Arboga|*", "*|*|*"}},
        {"⇥↵Arboga", {"*|*/Arboga|*", "*|*|*"}},
        {"⇥Sala↵↵", {"*|Sala|*", "*|*|*"}},
        {"⇥⇥Sala⇥Arboga", {"*|*|Sala", "Arboga|*|*"}},
        {"⇥⇥Sala↵Arboga", {"*|*|Sala", "Arboga|*|*"}},
        {"⇥⇥⇥⇥⇥Sala⇥Arboga⇥⇥⇥Hallsta⇥", {"*|*|*", "*|*|Sala", "Arboga||", "Hallsta||"}},
    };
    const QString letter = "Called on Monday about the roof, which had been leaking since the storm in March. ";
    for (const QString& former : {QString("Surahammar"), QString("pays in cash"), QString("070-123 45 67"), letter,
                                  QString("Mill Road 3\nYork"), QString()}) {
        for (const auto& [keys, records] : cases) {
            Open(Format(
                "create table t(id integer primary key, name varchar(20), note text, city varchar(20), photo blob);"
                "insert into t select value, '%s', '%s', '%s', null from generate_series(1, 2)",
                former, former, former));
            const TDialogDriver user({[keys = QString(keys)](QDialog& form) {
                form.activateWindow();
                ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
                for (const QChar key : keys)
                    key == u'⇤' ? PressKey(form, Qt::Key_Backtab, Qt::ShiftModifier) : TypeKeys(form, QString(key));
                PressButton(form, "OK");
            }});
            TfrmRecordEditor(Rows()).Execute();
            QStringList expected = records;
            expected.replaceInStrings("*", QString(former).replace(u'\n', u'/'));
            const QString text = "replace(ifnull(%s, ''), char(10), '/')";
            EXPECT_EQ(Stored("select " + Format(text, "name") + ',' + Format(text, "note") + ',' +
                             Format(text, "city") + " from t"),
                      expected)
                << former << keys;
        }
    }
}

TEST_F(Viewers, AnotherRecordKeepsTheFieldOfTheRecordEditorAndANewOneBeginsBehindItsNumber)
{
    Open("create table t(name varchar(20), id integer primary key, phone text);"
         "insert into t values ('Ann', 1, '1'), ('Ben', 2, '2')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        const auto press = [&](TNavigatorButton button) {
            form.findChild<TZentDBNavigator*>()->GetButton(button).click();
        };
        TypeKeys(form, "⇥11");
        press(nbNext);
        TypeKeys(form, "22");
        press(nbInsert);
        TypeKeys(form, "Cem⇥33⇥Dan");
        press(nbPrior);
        TypeKeys(form, "Cleo");
        press(nbAppend);
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann|1|11", "Ben|2|22", "Cleo|3|33", "Dan|4|"));
}

TEST_F(Viewers, CtrlZInTheRecordEditorTakesBackOnlyWhatWasTypedIntoTheSameRecord)
{
    struct TColumn {
        const char* Type;
        QString Former;
        QString Typed;
    };
    const TColumn columns[] = {{"varchar(9)", "open", "done"},
                               {"text", "open", "done"},
                               {"integer", "7", "12"},
                               {"date", "2020-01-02", "2021-03-04"}};
    for (const TColumn& column : columns) {
        SCOPED_TRACE(column.Type);
        Open(Format("create table t(a %s); insert into t values ('%s'), ('%s')", column.Type, column.Former,
                    column.Typed));
        const TDialogDriver user({[&](QDialog& form) {
            const auto press = [&](TNavigatorButton button) {
                form.findChild<TZentDBNavigator*>()->GetButton(button).click();
            };
            TypeKeys(form, column.Typed);
            press(nbNext);
            PressKey(form, Qt::Key_Z, Qt::ControlModifier);
            press(nbPost);
            EXPECT_EQ(Field("a").GetAsString(), column.Typed);
            PressKey(form, Qt::Key_A, Qt::ControlModifier);
            TypeKeys(form, column.Former);
            press(nbPost);
            PressKey(form, Qt::Key_Z, Qt::ControlModifier);
            PressButton(form, "OK");
        }});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_THAT(Stored("select a from t"), ElementsAre(column.Typed, column.Typed));
    }
}

TEST_F(Viewers, ANewRecordIsTypedOnWhereTheCaretStoodWhenItWasStored)
{
    Open("create table t(name varchar(9), n integer)");
    const TDialogDriver user({[](QDialog& form) {
        for (const char* field : {"name", "n"}) {
            form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
            EditorOf(form, field).setFocus();
            TypeKeys(form, "12←");
            form.findChild<TZentDBNavigator*>()->GetButton(nbPost).click();
            TypeKeys(form, "3");
        }
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("132|", "|132"));
}

TEST_F(Viewers, ARecordThatIsRefusedBehindTheLastFieldStaysInTheRecordEditor)
{
    Open("create table t(name text unique, n integer); insert into t values ('Ann', 1), ('Ben', 2)");
    const THandledFailures failures;
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "Ben⇥11⇥");
        ProcessEvents();
        EXPECT_EQ(form.findChild<QGroupBox*>()->title(), "Record 1");
        // The name that is refused has the focus.
        TypeKeys(form, "Bea⇥x⇥");
        ProcessEvents();
        TypeKeys(form, "12");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_EQ(failures.Messages().size(), 2);
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Bea|12", "Ben|2"));
}

TEST_F(Viewers, ALineOfTheRecordEditorTakesNoBreak)
{
    Open("create table t(name varchar(50), pasted varchar(50)); insert into t values ('old' || char(10), '')");
    const TDialogDriver user({[](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        TypeKeys(form, "new");
        PressKey(form, Qt::Key_Return, Qt::ShiftModifier);
        QGuiApplication::clipboard()->setText("a cell\n");
        PressKey(form, Qt::Key_V, Qt::ControlModifier);
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select hex(name), hex(pasted) from t"), ElementsAre(Hex("new") + '|' + Hex("a cell")));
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

TEST_F(Viewers, ANewRecordThatWasBegunInTheGridGoesOnInTheRecordEditor)
{
    Open("create table t(id integer primary key, name text not null, phone text)");
    Rows().Append();
    Field("name").SetAsString("Tina");
    const TDialogDriver user({[](QDialog& form) {
        TypeKeys(form, "⇥49");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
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

TEST_F(Viewers, BehindANewRecordThatIsTakenBackNoneIsCurrentInTheGrid)
{
    for (const char* button : {"OK", "Cancel"}) {
        Open("create table t(name text); insert into t values ('Ann')");
        const TDialogDriver user({[button](QDialog& form) {
            form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
            PressButton(form, button);
        }});
        TfrmRecordEditor(Rows()).Execute();
        EXPECT_FALSE(Rows().IsRowChosen()) << button;
    }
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
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Tom Brown|125"));
}

TEST_F(Viewers, TypingBehindARecordWhoseTableIsGoneDoesNothing)
{
    Open("create table t(a text); insert into t values ('x')");
    const TDialogDriver user({[this](QDialog& form) {
        form.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return form.isActiveWindow(); }));
        Rows().Close();
        TypeKeys(form, "⇥y");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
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

TEST_F(Viewers, TheNextRecordsValueIsReplacedBeforeTheRecordEditorIsActiveAgain)
{
    Open("create table t(name text); insert into t values ('Ann'), ('Ben')");
    const TDialogDriver user({[](QDialog& form) {
        QWidget other;
        other.show();
        other.activateWindow();
        ASSERT_TRUE(WaitUntil([&] { return other.isActiveWindow(); }));
        form.findChild<TZentDBNavigator*>()->GetButton(nbNext).click();
        TypeKeys(form, "7");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ann", "7"));
}

TEST_F(Viewers, CommandsForTheRecordDoNothingWhereNoneIsChosen)
{
    Open("create table t(a); insert into t values ('x')");
    Rows().ChooseNone();
    const TDialogDriver nobody;
    const THandledFailures failures;
    for (const char* command : {"acTextEditor", "acHexEditor", "acCloneRecord"})
        Program.Trigger(command);
    EXPECT_EQ(failures.Messages().size(), 3);
}

TEST_F(Viewers, CtrlEnterAndAltEnterBeginAnotherLineOfACellInTheTextEditor)
{
    for (const Qt::KeyboardModifier held : {Qt::ControlModifier, Qt::AltModifier}) {
        Open("create table t(note text); insert into t values ('one'), ('')");
        const TDialogDriver user({[&](QDialog& editor) {
            TypeKeys(editor, "two");
            for (const Qt::KeyboardModifier next : {Qt::ControlModifier, Qt::AltModifier, Qt::NoModifier})
                PressKey(editor, Qt::Key_Return, next);
            TypeKeys(editor, "three");
            PressButton(editor, "OK");
        }});
        Grid().GetView().SetCurrentColumn(Column("note").Index);
        QTest::keyClick(&Grid().GetView(), Qt::Key_Return, held);
        EXPECT_THAT(Stored("select replace(note, char(10), '/') from t"), ElementsAre("one/two///three", ""));
    }
}

TEST_F(Viewers, TheFieldThatTheDatabaseRefusesHasTheFocusNext)
{
    Open("create table t(name varchar(9), member integer not null, note varchar(9)); insert into t values ('Ida', 1, "
         "'x')");
    const THandledFailures failures;
    const TDialogDriver user({[](QDialog& form) {
        form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
        TypeKeys(form, "Liv⇥⇥camp⇥4");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_EQ(failures.Messages().size(), 1);
    EXPECT_THAT(Stored("select * from t"), ElementsAre("Ida|1|x", "Liv|4|camp"));
}

TEST_F(Viewers, AYesNoFieldTakesOneAndZero)
{
    Open("create table t(a boolean, b boolean default 1, c boolean default 0, d boolean);"
         "insert into t values (1, 1, 0, 0)");
    const TDialogDriver user({[](QDialog& form) {
        TypeKeys(form, "0⇥0⇥1⇥0");
        form.findChild<TZentDBNavigator*>()->GetButton(nbAppend).click();
        TypeKeys(form, "0⇥0⇥1⇥1");
        PressButton(form, "OK");
    }});
    TfrmRecordEditor(Rows()).Execute();
    EXPECT_THAT(Stored("select * from t"), ElementsAre("0|0|1|0", "0|0|1|1"));
}

TEST_F(Viewers, TabStoresTheTextEditorsTextAndGoesOnFromItsCell)
{
    Open("create table t(note text, place text); insert into t values ('one', 'Ely')");
    const TDialogDriver user({[](QDialog& editor) { TypeKeys(editor, "two⇥"); }});
    Grid().GetView().SetCurrentColumn(Column("note").Index);
    QTest::keyClick(&Grid().GetView(), Qt::Key_Return, Qt::AltModifier);
    TypeKeys(Program.Form(), "York↓");
    EXPECT_THAT(Stored("select replace(note, char(10), '/'), place from t"), ElementsAre("one/two|York"));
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
        TfrmRecordEditor(Rows()).Execute();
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
                                      },
                                      Pressing("Yes")});
            TfrmMemoView::EditText(&Field("s"));
            return Stored("select s from t");
        }();
        EXPECT_FALSE(after.join(u'|').contains("mine")) << change;
    }
}

TEST_F(Viewers, TypedTextIsStoredWhenTheProgramHasToEndBeforeAnOK)
{
    struct TCase {
        std::function<void()> Begin;
        const char* Stored;
    };
    const TCase cases[] = {
        {[] {}, "typed|old"},
        {[this] { Rows().Edit(), Field("b").SetAsString("new"); }, "typed|new"},
        {[this] { Rows().Append(); }, "typed|"},
    };
    for (const TCase& each : cases) {
        Open("create table t(a text, b text); insert into t values ('', 'old')");
        each.Begin();
        const TDialogDriver user({[&](QDialog& viewer) {
                                      QTest::keyClicks(viewer.focusWidget(), "typed");
                                      Program.Main().ProgramRun().PrepareUnaskedEnd();
                                      EXPECT_EQ(RunShell(File, "select * from t;").last(), each.Stored);
                                      viewer.reject();
                                  },
                                  Pressing("Yes")});
        TfrmMemoView::EditText(&Field("a"));
    }
}

TEST_F(Viewers, EscCancelAndTheCloseBoxAskOnceBeforeTypedTextIsDropped)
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
        for (const TStep& leave : {Pressing(Qt::Key_Escape), Pressing("Cancel"), Closing()}) {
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
            const TDialogDriver user({typeAndLeave, Pressing("No"), Pressing("Yes"), undoAndLeave, leave});
            for (int opened = 0; opened < 3; ++opened)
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
