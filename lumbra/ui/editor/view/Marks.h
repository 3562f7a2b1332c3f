#pragma once

#include "lumbra/ui/editor/text/Document.h"

#include <memory>

class TSynEditMarkList;

/// A picture in the gutter that stays with its line; with a number from 0 to 9 it is a bookmark.
/// A mark list owns it and hears of its changes.
class TSynEditMark {
public:
    explicit TSynEditMark(TBufferCoord position, int imageIndex = 0, int bookmarkNumber = -1)
        : FPosition(position), FImageIndex(imageIndex), FBookmarkNumber(bookmarkNumber)
    {}

    TBufferCoord GetPosition() const { return FPosition; }
    int GetLine() const { return FPosition.Line; }
    void SetLine(int value) { Change(FPosition.Line, value); }
    int GetChar() const { return FPosition.Char; }
    void SetChar(int value) { FPosition.Char = value; }
    int GetImageIndex() const { return FImageIndex; }
    void SetImageIndex(int value) { Change(FImageIndex, value); }
    /// Drawn as a digit, even if the editor has bookmark images.
    bool GetInternalImage() const { return FInternalImage; }
    void SetInternalImage(bool value) { Change(FInternalImage, value); }
    bool GetVisible() const { return FVisible; }
    void SetVisible(bool value) { Change(FVisible, value); }
    int GetBookmarkNumber() const { return FBookmarkNumber; }
    bool IsBookmark() const { return FBookmarkNumber >= 0; }

private:
    friend class TSynEditMarkList;

    template <typename T>
    void Change(T& field, T value)
    {
        field = value;
        Changed();
    }
    void Changed();

    TSynEditMarkList* FList = nullptr;
    TBufferCoord FPosition;
    int FImageIndex;
    int FBookmarkNumber;
    bool FInternalImage = false;
    bool FVisible = true;
};

/// The marks and bookmarks of one editor, in the order in which they were added.
class TSynEditMarkList {
public:
    explicit TSynEditMarkList(std::function<void()> onChange) : FOnChange(std::move(onChange)) {}
    Q_DISABLE_COPY_MOVE(TSynEditMarkList)

    int Count() const { return int(FMarks.size()); }
    TSynEditMark* operator[](int index) const { return FMarks.at(index).get(); }
    TSynEditMark* FindBookmark(int number) const;
    std::vector<TSynEditMark*> GetMarksForLine(int line) const;

    TSynEditMark* Add(std::unique_ptr<TSynEditMark> mark);
    /// Null for a mark that is not in the list.
    std::unique_ptr<TSynEditMark> Extract(const TSynEditMark* mark);
    /// Leaves the bookmarks.
    void ClearLine(int line);
    void Clear();

    /// Keeps each mark with its line. Those of deleted lines gather where the lines were.
    void LinesReplaced(const TLineChange& change, int newLineCount);

private:
    friend class TSynEditMark;

    std::vector<std::unique_ptr<TSynEditMark>> FMarks;
    std::function<void()> FOnChange;
};
