#include "lumbra/ui/editor/search/SynSearch.h"

#include "lumbra/ui/editor/commands/SearchRun.h"
#include "lumbra/ui/editor/search/SearchDialogs.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"

#include <QApplication>
#include <QScopeGuard>

namespace {

void Fill(TfrmTextSearchDialog& dialog, const TTextSearchOptions& options)
{
    dialog.SetSearchBackwards(options.gbSearchBackwards);
    dialog.SetSearchCaseSensitive(options.gbSearchCaseSensitive);
    dialog.SetSearchFromCursor(options.gbSearchFromCaret);
    dialog.SetSearchInSelectionOnly(options.gbSearchSelectionOnly);
    dialog.SetSearchWholeWords(options.gbSearchWholeWords);
    dialog.SetSearchRegularExpression(options.gbSearchRegex);
    dialog.SetSearchTextHistory(options.gsSearchTextHistory);
    dialog.SetSearchText(options.gsSearchText);
    if (auto* replacing = dynamic_cast<TfrmTextReplaceDialog*>(&dialog)) {
        replacing->SetReplaceTextHistory(options.gsReplaceTextHistory);
        replacing->SetReplaceText(options.gsReplaceText);
    }
}

void ReadBack(const TfrmTextSearchDialog& dialog, TTextSearchOptions& options)
{
    options.gbSearchBackwards = dialog.GetSearchBackwards();
    options.gbSearchCaseSensitive = dialog.GetSearchCaseSensitive();
    options.gbSearchFromCaret = dialog.GetSearchFromCursor();
    options.gbSearchSelectionOnly = dialog.GetSearchInSelectionOnly();
    options.gbSearchWholeWords = dialog.GetSearchWholeWords();
    options.gbSearchRegex = dialog.GetSearchRegularExpression();
    options.gsSearchText = dialog.GetSearchText();
    options.gsSearchTextHistory = dialog.GetSearchTextHistory();
    if (const auto* replacing = dynamic_cast<const TfrmTextReplaceDialog*>(&dialog)) {
        options.gsReplaceText = replacing->GetReplaceText();
        options.gsReplaceTextHistory = replacing->GetReplaceTextHistory();
    }
}

std::unique_ptr<TSynEditSearchCustom> CreateEngine(const TTextSearchOptions& options)
{
    if (options.gbSearchRegex)
        return std::make_unique<TSynEditRegexSearch>();
    return std::make_unique<TSynEditSearch>();
}

} // namespace

void TSynSearch::ShowSearchReplaceDialog(TCustomSynEdit& editor, TSearchPurpose purpose)
{
    const QPointer<TCustomSynEdit> stillThere = &editor;
    const std::unique_ptr<TfrmTextSearchDialog> dialog = purpose == TSearchPurpose::Replace
                                                             ? std::make_unique<TfrmTextReplaceDialog>()
                                                             : std::make_unique<TfrmTextSearchDialog>();
    Fill(*dialog, SearchOptions);
    if (dialog->ShowModal() != mrOk)
        return;
    ReadBack(*dialog, SearchOptions);
    if (SearchOptions.gsSearchText.isEmpty() || !stillThere)
        return;
    DoSearchReplaceText(editor, purpose,
                        SearchOptions.gbSearchBackwards ? TSearchDirection::Backward : TSearchDirection::Forward);
    SearchOptions.gbSearchFromCaret = true;
}

TSearchRequest TSynSearch::RequestFor(const TCustomSynEdit& editor, TSearchPurpose purpose,
                                      TSearchDirection direction) const
{
    const bool replaces = purpose == TSearchPurpose::Replace;
    const bool backwards = direction == TSearchDirection::Backward;
    TSearchRequest request{SearchOptions.gsSearchText, SearchOptions.gsReplaceText,
                           replaces ? ssoReplace | ssoReplaceAll | ssoPrompt : TSynSearchOptions()};
    request.Options.setFlag(ssoBackwards, backwards)
        .setFlag(ssoMatchCase, SearchOptions.gbSearchCaseSensitive)
        .setFlag(ssoEntireScope, !SearchOptions.gbSearchFromCaret)
        .setFlag(ssoWholeWord, SearchOptions.gbSearchWholeWords);

    const bool continues = FLastSearch.Editor == &editor && FLastSearch.Selection == editor.GetSelection() &&
                           FLastSearch.Revision == editor.GetDocument().GetRevision();
    if (SearchOptions.gbSearchSelectionOnly && continues)
        request.Range = FLastSearch.Range;
    else if (SearchOptions.gbSearchSelectionOnly && editor.GetSelAvail())
        request.Range = editor.GetSelection();
    // Finding goes on beside the selected match; replacing begins with it.
    if (continues && SearchOptions.gbSearchFromCaret)
        request.From = backwards != replaces ? editor.GetBlockBegin() : editor.GetBlockEnd();
    request.Options.setFlag(ssoSelectedOnly, request.Range.has_value());
    return request;
}

void TSynSearch::DoSearchReplaceText(TCustomSynEdit& editor, TSearchPurpose purpose, TSearchDirection direction)
{
    const auto closeQuestion = qScopeGuard([this] { delete FConfirmReplaceDialog.data(); });
    const std::unique_ptr<TSynEditSearchCustom> engine = CreateEngine(SearchOptions);
    editor.SetSearchEngine(engine.get());

    const TTextSearchResult result = TSearchRun(editor, RequestFor(editor, purpose, direction)).Run();
    if (!result.AnyMatch)
        editor.SetCaretXY(direction == TSearchDirection::Backward ? editor.GetBlockBegin() : editor.GetBlockEnd());
    FLastSearch = {&editor, editor.GetDocument().GetRevision(), editor.GetSelection(), result.Range};
    if (!result.AnyMatch) {
        QApplication::beep();
        ShowMessageDlg(Localize("Text not found"), mtWarning);
    }
}

void TSynSearch::SynEditorReplaceText(QObject* sender, const TReplaceQuestion& question, TSynReplaceAction& action)
{
    if (question.Found == question.Replacement) {
        action = raSkip;
        return;
    }
    TCustomSynEdit& editor = *CheckedCast<TCustomSynEdit>(sender);
    if (!FConfirmReplaceDialog)
        FConfirmReplaceDialog = new TConfirmReplaceDialog(&editor);
    const QRect area(editor.viewport()->mapToGlobal(QPoint()), editor.viewport()->size());
    const QPoint match = area.topLeft() + editor.RowColumnToPixels(editor.BufferToDisplayPos(question.Position));
    FConfirmReplaceDialog->PrepareShow(area, match.x(), match.y(), match.y() + editor.GetLineHeight(), question.Found);
    switch (FConfirmReplaceDialog->ShowModal()) {
    case mrYes: action = raReplace; break;
    case mrNo: action = raSkip; break;
    case mrYesToAll: action = raReplaceAll; break;
    default: action = raCancel;
    }
}
