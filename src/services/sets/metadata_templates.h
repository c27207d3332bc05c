// The field values that new records start with.
#pragma once

#include "services/preferences/field_list.h"
#include "services/sets/named_sets.h"

// One template. Its values are a field list kept under `kEntries` in the set's own pack.
class CMetadataTemplate final : public CPrefsSet {
 public:
  CMetadataTemplate() : CPrefsSet("MetadataTemplate") {}
  // Passes no `shared` flag, so it stays false; sets from `TypedSetList::getSet` carry the right
  // one.
  static bool createMetadataTemplate(CPictaraSession* session, bool child, IPack* pack, CMetadataTemplate** set) {
    return prefs::create(set, session, child, pack);
  }

  // Builds a new list object over the entries on each call, with the session and child state of
  // this set.
  bool getFieldList(CPrefsFieldList** list) const {
    return CPrefsFieldList::createFieldList(session(), isChild(), prefs::child(pack(), kEntries), list);
  }

 private:
  static constexpr FourCC kEntries = "Enty"_fcc;
};

class CMetadataTemplates final : public TypedSetList<CMetadataTemplate> {
 public:
  CMetadataTemplates() : TypedSetList("MetadataTemplates") {}
  static bool createMetadataTemplates(CPictaraSession* session, bool child, CMetadataTemplates** sets) {
    return prefs::create(sets, session, child, set_kind::kMetadataTemplate);
  }
};
