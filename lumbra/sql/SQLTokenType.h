#pragma once

namespace Classifier {

/// What a token means in its statement: a keyword, a group of keywords, a sign, or the role of a name.
// clang-format off
enum class TSQLTokenType : unsigned char {
    stUnknown, stAbort, stAction, stAdd, stAddColumn, stAfter, stAllFields, stAll, stAlter, stAlterTable, stAnalyze,
    stAnd, stAs, stAscending, stAttach, stAutoincrement, stAvg, stBefore, stBegin, stBetween, stBy, stCascade, stCase,
    stCast, stCheck, stCheckExpr, stChildFieldName, stCloseParen, stCollate, stCollateOption, stColumn, stComma,
    stCommit, stConflict, stConstraint, stConstraintName, stCount, stCreate, stCreateIndex, stCreateTable,
    stCreateTrigger, stCreateView, stCreateVirtualTable, stCross, stCurrent, stCURRENT_DATE, stCURRENT_TIME,
    stCURRENT_TIMESTAMP, stDatabase, stDatabaseName, stDefault, stDefaultValue, stDefaultValues, stDeferrable,
    stDeferred, stDelete, stDescending, stDetach, stDistinct, stDot, stDrop, stDropIndex, stDropTable, stDropTrigger,
    stDropView, stEach, stElse, stEnd, stEntryPoint, stEscape, stExcept, stExclusive, stExists, stExplain,
    stExpression, stFail, stFieldAlias, stFieldName, stFieldPrecision, stFieldSize, stFieldType, stFileName, stFilter,
    stFollowing, stFor, stForEachRow, stForEachStatement, stForeign, stForeignKey, stForUpdate, stFrom, stFull,
    stGlob, stGroup, stGroupBy, stHaving, stIf, stIfExists, stIfNotExists, stIgnore, stImmediate, stIn, stIndex,
    stIndexed, stIndexedBy, stIndexName, stInitially, stInitiallyDeferred, stInitiallyImmediate, stInner, stInsert,
    stInstead, stInsteadOf, stIntersect, stInto, stIs, stIsNotNull, stIsNull, stJoin, stKey, stLeft, stLike, stLimit,
    stLiteral, stLoadExtension, stMatch, stMatchIdentifier, stMax, stMin, stModuleName, stModuleArgument, stNatural,
    stNo, stNoAction, stNot, stNotDeferrable, stNotIndexed, stNotNull, stNull, stNumber, stOf, stOffset, stOn,
    stOnConflict, stOnConflictClause, stOnDelete, stOnDeleteAction, stOnUpdate, stOnUpdateAction, stOpenParen,
    stOperator, stOr, stOrder, stOrderBy, stOuter, stOver, stParam, stParentFieldName, stParentTableName, stPartition,
    stPlan, stPragma, stPragmaName, stPreceding, stPredicate, stPrimary, stPrimaryKey, stPrimaryKeyFieldName, stQuery,
    stQueryPlan, stRaise, stRange, stRecursive, stReferences, stRegexp, stReindex, stRelease, stRename, stRenameTo,
    stReplace, stRestrict, stRight, stRollback, stRow, stSavepoint, stSavepointName, stSelect, stSemicolon, stSet,
    stSetDefault, stSetNull, stSum, stTable, stTableAlias, stTableName, stTemp, stTemporary, stThen, stTo, stTotal,
    stTransaction, stTrigger, stTriggerName, stUnbounded, stUnion, stUnique, stUniqueFieldName, stUpdate, stUpdateOf,
    stUsing, stVacuum, stValue, stValues, stView, stViewName, stVirtual, stWhen, stWhere, stWindow, stWith,
    stWithoutRowid
};
// clang-format on

} // namespace Classifier
