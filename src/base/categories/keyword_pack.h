// The pack form in which a keyword list travels between components, and from a server to its clients.
#pragma once

#include <optional>
#include <span>

#include "base/categories/keyword_list.h"
#include "base/memory/handle.h"

/// Ids in ascending order; when absent, every category.
using KeywordSelection = std::optional<std::span<const int32_t>>;

/// Writes the categories of both selections; those that are only `readable` get `kwReadOnly`.
bool dkwListToLimitedPack(KeywordList* list, KeywordSelection writeable, KeywordSelection readable, Handle* pack);
bool dkwListToPack(KeywordList* list, Handle* pack);

/// A record that lacks one of the items gives an empty list. False, and no list, unless the items make a tree.
bool dkwPackToList(ConstHandle pack, KeywordList** list);
