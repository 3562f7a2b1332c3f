#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/sql/Parser.h"
#include "tests/lumbra/shell/ShellFixture.h"

#include <QCheckBox>
#include <QLabel>

using testing::ElementsAre;
using testing::IsEmpty;
using ShellSettings = TShellFixture;

class TTestProposal : public TNotifyPropertyChanged, public ICompletionProposal {
    Q_OBJECT
    Q_INTERFACES(ICompletionProposal)
    PUBLISHED(bool, Enabled)
    PUBLISHED(bool, AutoInvoke)
    PUBLISHED(int, TimerInterval)
    PUBLISHED(TFont*, Font)
};

TEST_F(ShellSettings, GeneratedSQLFollowsThemFromTheStart)
{
    Settings.SetCapitalization(cpLowerCase);
    Settings.SetQuoteChars(qcDoubleQuotes);
    Start();
    EXPECT_EQ(FormatSQL("DROP TABLE t").trimmed(), "drop table \"t\";");
    Main->SetCapitalization(cpUpperCase);
    Main->SetQuoteChars(qcBrackets);
    EXPECT_EQ(FormatSQL("drop table t").trimmed(), "DROP TABLE [t];");
}

TEST_F(ShellSettings, TheOptionsShowTheValuesOfNowAtEachOpening)
{
    Start();
    const auto toggle = [](bool shown, const QString& button) {
        return [=](QDialog& form) {
            const QList<QLabel*> labels = form.findChildren<QLabel*>();
            const auto label = std::ranges::find_if(
                labels, [](const QLabel* label) { return label->text().startsWith("Use default alias"); });
            ASSERT_NE(label, labels.end());
            auto* box = (*label)->parentWidget()->findChild<QCheckBox*>();
            EXPECT_EQ(box->isChecked(), shown);
            box->toggle();
            PressButton(form, button);
        };
    };
    TDialogDriver user({toggle(true, "Cancel"), toggle(true, "OK"), toggle(true, "Cancel")});
    Execute("acToolsOptions");
    Execute("acToolsOptions");
    EXPECT_FALSE(Settings.GetUseDefaultAlias());
    Settings.SetUseDefaultAlias(true);
    Execute("acToolsOptions");
}

TEST_F(ShellSettings, AFileAssociationThatIsRefusedIsExplainedAndHoldsUpNoOtherOption)
{
    Start();
    const THandledFailures failures;
    TLumbraSettings edited;
    edited.GetFileAssociations()->Add(std::make_unique<TFileAssociation>())->SetExtension("a b");
    edited.SetTabWidth(8);

    CopyObjectProperties(&edited, &Settings);

    EXPECT_EQ(Settings.GetTabWidth(), 8);
    EXPECT_THAT(failures.Messages(), ElementsAre("Invalid file extension: a b"));
}

TEST_F(ShellSettings, CompletionGetsThemAndTheNamesOfTheCurrentDatabase)
{
    TTestProposal proposal;
    Services.push_back(RegisterService<TTestProposal, ICompletionProposal>(&proposal));
    Start();
    Settings.SetCodeCompletionDelay(250);
    EXPECT_EQ(proposal.GetTimerInterval(), 250);

    QStringList names;
    proposal.OnGetTableNames(nullptr, names);
    EXPECT_THAT(names, IsEmpty());
    Open(MakeFile("shop.db", "create table t(id integer primary key autoincrement, b)"));
    proposal.OnGetTableNames(nullptr, names);
    EXPECT_THAT(names, ElementsAre("t"));
    proposal.OnGetFieldNames(nullptr, "t; drop table t", names);
    EXPECT_THAT(names, ElementsAre("id", "b"));
    proposal.OnGetFieldNames(nullptr, "half typed (", names);
    EXPECT_THAT(names, IsEmpty());
    EXPECT_TRUE(Database().TableExists("t"));
}

#include "SettingsTest.moc"
