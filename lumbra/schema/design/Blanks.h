#pragma once

class TSQLiteTableInfo;
class TSQLiteViewInfo;
class TSQLiteVirtualTableInfo;

// What the user has forgotten to fill in, and SQLite would not object to: it takes an empty name, and never gets to
// see a trigger without a body or a foreign key without columns. These functions raise EDesignRefused for it, unless
// the source, which may be null, has the same blank already.

void CheckNoBlanks(const TSQLiteTableInfo* source, const TSQLiteTableInfo& design);
void CheckNoBlanks(const TSQLiteViewInfo* source, const TSQLiteViewInfo& design);
void CheckNoBlanks(const TSQLiteVirtualTableInfo* source, const TSQLiteVirtualTableInfo& design);
