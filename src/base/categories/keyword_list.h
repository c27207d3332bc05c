// A catalog's category tree in memory, the keyword list. Nothing here takes a lock, and reading fills caches, so the
// owner guards every call.
//
// Categories ("keywords") have ids other than 0, which stands for the top level. They stand in the order of their names
// without regard to case or accents, the newest of equals first. A row is a position in a depth-first walk: the visible
// walk enters open categories only, the full walk all. A hidden category takes a row, but is neither reported nor
// entered. An unknown id gives false or 0 and no error, unless a function says otherwise.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

class CXString;
class KeywordList;

enum KeywordFlag : uint32_t {
  kwExpanded = 0x00000001,
  kwHasKids = 0x00000002,  ///< Kept by the list itself.
  kwAlias = 0x00000004,
  kwKindBits = 0x00000038,  ///< Further kinds of category, which an alias cannot be.
  kwMaster = 0x00000040,
  kwHidden = 0x01000000,
  kwReadOnly = 0x02000000,
  kwNoVisibleKids = 0x04000000,

  kwTypeBits = kwAlias | kwKindBits | kwMaster | kwHidden | kwReadOnly,
};

/// A category as a walk reports it.
struct KeywordRecord {
  int32_t id = 0;
  int32_t parentID = 0;
  int32_t row = 0;
  int32_t depth = 0;  ///< 1 at the top level.
  uint32_t flags = 0;
  int32_t originalID = 0;
};

bool dkwNew(KeywordList** list);
void dkwDispose(KeywordList* list);

struct KeywordListDeleter {
  void operator()(KeywordList* list) const { dkwDispose(list); }
};
using KeywordListPtr = std::unique_ptr<KeywordList, KeywordListDeleter>;
KeywordListPtr makeKeywordList();

/// Recomputes what the list derives from its categories.
void dkwRepair(KeywordList* list);

// Changing the tree.

/// Adds an expanded category. An id that is there already changes nothing; an unknown parent is an error.
bool dkwNewKeyword(KeywordList* list, int32_t parentID, int32_t id, const CXString& name, uint32_t flags);
bool dkwNewAliasKeyword(KeywordList* list, int32_t parentID, int32_t originalID, int32_t id, const CXString& name);

/// An unknown id is an error, and for the first so is a category with kids.
bool dkwDeleteKeyword(KeywordList* list, int32_t id);
bool dkwDeleteKeywordRecursive(KeywordList* list, int32_t id);

/// True also for an unknown id.
bool dkwSetName(KeywordList* list, int32_t id, const CXString& name);

/// A parent must not be an alias, read-only, or inside the subtree that moves; moving there is an error.
bool dkwIsAllowedParent(KeywordList* list, int32_t id, int32_t parentID);
bool dkwSetParent(KeywordList* list, int32_t id, int32_t parentID);

/// Replaces the `kwTypeBits`.
bool dkwSetType(KeywordList* list, int32_t id, uint32_t type);

/// The aliases of a category that becomes an alias follow it to the new original.
bool dkwSetAlias(KeywordList* list, int32_t id, int32_t originalID);

bool dkwCollapse(KeywordList* list, int32_t id);
bool dkwExpand(KeywordList* list, int32_t id);
void dkwCollapseAll(KeywordList* list);
void dkwExpandAll(KeywordList* list);

/// While this process-wide switch is on, `dkwCollapseAll` spares master categories. Answers its argument.
bool dkwSetMasterCategorySearchPane(bool on);

// Looking categories up.

bool dkwIDExists(KeywordList* list, int32_t id);
bool dkwGetParent(KeywordList* list, int32_t id, int32_t* parentID);

/// All the flags.
bool dkwGetType(KeywordList* list, int32_t id, uint32_t* flags);

bool dkwGetAliasOriginal(KeywordList* list, int32_t id, int32_t* originalID);
int32_t dkwCountAliases(KeywordList* list, int32_t originalID);
bool dkwGetIndAlias(KeywordList* list, int32_t originalID, int32_t index, int32_t* id);

int32_t dkwCountKids(KeywordList* list, int32_t parentID);
bool dkwGetIndKid(KeywordList* list, int32_t parentID, int32_t index, int32_t* id);

/// Both compare names exactly.
bool dkwGetNamedKid(KeywordList* list, int32_t parentID, const CXString& name, int32_t* id);
bool dkwNameExists(KeywordList* list, const CXString& name);

/// The categories that the full walk reports, in its order, with this name or, with `ignoreCase`, one that differs in
/// case or accents only.
std::vector<int32_t> dkwFindByName(KeywordList* list, const CXString& name, bool ignoreCase);

/// Whether a master category other than `id` has the name, in any case. "$All" always exists, with the id 0.
bool dkwMasterCategoryExists(KeywordList* list, int32_t id, const CXString& name, int32_t* foundID);

// Rows. The first question after a change walks the tree; further ones take constant time. Every out argument may be
// null.

/// The rows of the visible walk, or the number of all categories.
int32_t dkwCountKeywords(KeywordList* list, bool visibleOnly);

/// When asked for the row or the depth, false for a category that the walk does not report.
bool dkwGetKeyword(KeywordList* list, bool visibleOnly, int32_t id, int32_t* row, int32_t* parentID, uint32_t* flags,
                   CXString* name, int32_t* depth);

/// A row at which nothing is reported is an error.
bool dkwGetIndKeyword(KeywordList* list, bool visibleOnly, int32_t row, int32_t* id, int32_t* parentID, uint32_t* flags,
                      CXString* name, int32_t* depth);

/// `visible` tells that all ancestors are expanded. False stops the walk. It may change the list: the walk keeps to
/// the rows that it started with, without those that were deleted.
using KeywordVisitor = std::function<bool(const KeywordRecord& keyword, bool visible, std::u16string_view name)>;

/// False when the visitor has stopped the walk.
bool dkwTraverse(KeywordList* list, bool visibleOnly, int32_t firstRow, int32_t rowCount, const KeywordVisitor& visit);
