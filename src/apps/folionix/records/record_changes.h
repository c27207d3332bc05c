// Gathers what a collection announces, on whatever thread, so that the main thread can catch up in one step however
// fast the changes come.
#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"
#include "interfaces/notify/super_collection_events.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"

struct RecordChanges {
  /// Other records have been found, or they have been sorted anew.
  bool replaced = false;
  /// Single records have joined, left or changed places.
  bool moved = false;
  bool fieldsChanged = false;
  /// Set in place of `touched` when that would grow long.
  bool manyTouched = false;
  /// The records that have been changed or deleted.
  std::vector<tRecordRec> touched;
  /// The records that are new to the catalogs, found or not. `add` passes over them.
  std::vector<tRecordRec> created = {};

  /// False when there are no later ones.
  bool add(const RecordChanges& later);
};

class RecordWatcher final
    : public ComObject<INotifySuperCollectionRecords, INotifyTableRecordsSC, INotifyTableLayoutSC> {
 public:
  /// These four are for the main thread. The source holds the watcher until `stop`, after which `onChange` rests.
  void start(IUnknown* source, std::function<void()> onChange);
  void stop();
  /// Watches another source from now on, and forgets what the first one has told.
  void moveTo(IUnknown* source);
  RecordChanges take();

 private:
  HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t from, int32_t to, bool moved) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT collectionChanged(int32_t catalogID, int32_t count) override;
  HRESULT recordAdded(int32_t catalogID, int32_t recordID) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID) override;
  HRESULT fieldAdded(int32_t, int32_t) override { return note(&RecordChanges::fieldsChanged); }
  HRESULT fieldUpdated(int32_t, int32_t) override { return note(&RecordChanges::fieldsChanged); }
  HRESULT fieldDeleted(int32_t, int32_t) override { return note(&RecordChanges::fieldsChanged); }

  HRESULT note(bool RecordChanges::*flag);
  HRESULT touch(const tRecordRec& record);
  HRESULT announce();

  CInterfacePtr<IUpdateSource> source_;
  std::function<void()> onChange_;

  std::mutex lock_;
  RecordChanges changes_;
  bool announced_ = false;
};
