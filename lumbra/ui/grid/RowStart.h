#pragma once

#include <QString>

#include <optional>

class TZentGridDBDataController;

/// Where new rows are typed from. SQLite numbers most records itself, and so a row begins behind its number; but some
/// type that too, or pass over it with Tab, and each row is to begin as the one before. The data controller owns it.
class TRowStart {
public:
    explicit TRowStart(TZentGridDBDataController& data) : FData(data) {}

    /// Where the last new row was begun, as the next one will be.
    int GetColumn() const { return FColumn; }
    void SetColumn(int column) { FColumn = column; }
    /// Of a row that a button is about to begin.
    int GetFirstColumn() const;
    /// False if the row begins with its number.
    bool GoToFirstColumn();

    /// A new row has been opened, and the cursor stands where it begins.
    void Opened();
    /// Its first text is about to be typed into the current cell, to which Tab has led from that column, or a click.
    void Typed(std::optional<int> tabStart, bool isClicked);
    /// Tab stays in the current cell, as the user has only passed over the number; the answer is that column.
    std::optional<int> TakeTab(bool hasComeByTab);
    /// The row has been typed, with Tab from that column on.
    void Ended(std::optional<int> tabStart);
    void Gone() { FPassedNumber.reset(); }

private:
    QString GetCountedTable(int column) const;
    bool IsNumber(int column) const;
    bool HasGapsAbove() const;
    bool MoveTypedNumber();

    TZentGridDBDataController& FData;
    int FColumn = 0;
    int FOpenedColumn = 0;
    /// Where the user has begun the last new row with its number, although SQLite could give it.
    QString FNumberedTable;
    /// The column of the last new row's number, if the first value was typed beside it, or is to be.
    std::optional<int> FPassedNumber;
    /// How many rows the user has typed from behind their number. Once he knows that they begin there, he leaves a
    /// value out with Tab.
    int FRowsBehindNumber = 0;
};
