#include "access/catalog/category_tree.h"

#include "access/catalog/catalog_object_error.h"
#include "base/categories/keyword_pack.h"
#include "base/categories/keyword_sets.h"
#include "base/text/case_folding.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/categories.h"
#include "platform/gui/composed_text.h"

namespace {

constexpr char16_t kSeparator = u':';

bool matches(int32_t mode, std::u16string_view name, std::u16string_view wanted) {
  switch (mode) {
    case category_match::kContains:
      return name.find(wanted) != name.npos;
    case category_match::kBeginsWith:
      return name.starts_with(wanted);
    default:
      return false;
  }
}

}  // namespace

bool CCategoryTree::loadFromPack(IPack* pack) {
  if (!allGiven(pack)) return false;
  const auto form = OwnedHandle::copyOf(packs::LockedBytes(pack).bytes());
  KeywordList* loaded = nullptr;
  if (!form.get() || !dkwPackToList(form.get(), &loaded)) return false;
  list_.reset(loaded);
  return true;
}

CInterfacePtr<IPack> CCategoryTree::toLimitedPack(std::span<const int32_t> writeable,
                                                  std::span<const int32_t> readable) const {
  OwnedHandle form;
  return dkwListToLimitedPack(list(), writeable, readable, form.out()) ? newPack(form.bytes()) : nullptr;
}

bool CCategoryTree::newKeyword(int32_t parentID, int32_t id, const CXString& name, uint32_t flags) {
  return idExists(id) || dkwNewKeyword(list(), parentID, id, name, flags);
}

bool CCategoryTree::newAliasKeyword(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) {
  return idExists(id) || dkwNewAliasKeyword(list(), parentID, originalID, id, name);
}

bool CCategoryTree::deleteKeyword(int32_t id) { return !idExists(id) || dkwDeleteKeywordRecursive(list(), id); }

uint32_t CCategoryTree::setType(int32_t id, uint32_t type) {
  uint32_t flags = 0;
  if (!dkwGetType(list(), id, &flags)) return type;
  type |= flags & (kwHidden | kwReadOnly);
  dkwSetType(list(), id, type);
  return type;
}

std::optional<std::vector<int32_t>> CCategoryTree::getAllWriteableCategories() const {
  const auto set = OwnedHandle::create();
  if (!set.get() || !dkwGetAllWriteableCategories(list(), set)) return std::nullopt;
  const auto ids = handleItems<int32_t>(set.get());
  return std::vector(ids.begin(), ids.end());
}

std::vector<int32_t> CCategoryTree::findByName(int32_t match, const CXString& text) const {
  const bool ignoreCase = (match & category_match::kIgnoreCase) != 0;
  const int32_t mode = match & (category_match::kIgnoreCase - 1);
  if (mode == category_match::kEquals) {
    auto equal = dkwFindByName(list(), text, ignoreCase);
    std::erase_if(equal, [&](int32_t id) {
      uint32_t flags = 0;
      return !dkwGetType(list(), id, &flags) || (flags & kwReadOnly);
    });
    return equal;
  }

  std::vector<int32_t> ids;
  // The names of folders may have their accents behind their letters.
  const auto folded = [](std::u16string_view name) { return text::stripUpper(gui::composedText(name)); };
  const std::u16string wanted = ignoreCase ? folded(text.view()) : std::u16string(text.view());
  dkwTraverse(list(), false, 0, INT32_MAX, [&](const KeywordRecord& category, bool, std::u16string_view name) {
    const bool found = ignoreCase ? matches(mode, folded(name), wanted) : matches(mode, name, wanted);
    if (found && !(category.flags & kwReadOnly)) ids.push_back(category.id);
    return true;
  });
  return ids;
}

bool CCategoryTree::isOfFolder(int32_t id) const {
  uint32_t flags = 0;
  if (!dkwGetType(list(), id, &flags) || (flags & kwKindBits)) return true;
  int32_t sources = 0;
  if (!dkwMasterCategoryExists(list(), kTopLevelCategory, u"$Sources", &sources)) return false;
  while (dkwGetParent(list(), id, &id) && id != kTopLevelCategory) {
    if (id == sources) return true;
  }
  return false;
}

bool CCategoryTree::getPath(int32_t id, CXString* path) const {
  path->clear();
  do {
    CXString name;
    if (!dkwGetKeyword(list(), false, id, nullptr, &id, nullptr, &name, nullptr)) return false;
    name.replaceAllSubstrings(u":", u"::");
    *path = path->isEmpty() ? name : name + kSeparator + *path;
  } while (id != kTopLevelCategory);
  return true;
}

namespace category_path {

CXString takeFirst(CXString& path) {
  std::u16string name;
  std::u16string_view rest = path;
  while (!rest.empty()) {
    const char16_t character = rest.front();
    rest.remove_prefix(1);
    if (character == kSeparator) {
      if (!rest.starts_with(kSeparator)) break;
      rest.remove_prefix(1);
    }
    name += character;
  }
  path = CXString(rest);
  return name;
}

}  // namespace category_path
