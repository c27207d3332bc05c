// The base of the model's objects that show a part of one asset handling set. One thread uses an object at a time.
#pragma once

#include "base/text/cxstring.h"
#include "services/heap/object_heap.h"

class CPictaraSession;
struct CAppEnv;
struct IAssetStoreMgr;
struct IFilterMgr;

class HandlingSetObject : public CObjectHeap {
 public:
  bool initialize(CPictaraSession* session, const CXString& handlingSet);
  void reset() override;
  bool getPictaraSession(CPictaraSession** session) const;

 protected:
  explicit HandlingSetObject(const char* className);
  ~HandlingSetObject() override;

  void bind(CPictaraSession* session, CAppEnv* env);
  /// Null, with the error reported, unless the object is bound.
  IAssetStoreMgr* stores() const;
  IFilterMgr* filters() const;

  CRefPtr<CPictaraSession> session_;
  CAppEnv* env_ = nullptr;
};
