// The base of the object model's classes: a counted object that shutdown can find by its class name.
//
// It starts with one reference, so make it with `makeObject<>`. An object that its parent owns holds a child reference
// on that parent: when only such references remain the parent's `ClearChilds` lets go of the children, and the last of
// them deletes it. Any thread may count references.
#pragma once

#include <atomic>
#include <cstdint>

#include "platform/com/com_object.h"
#include "services/heap/ref.h"

class CObjectHeap : public IRef {
 public:
  CObjectHeap(const CObjectHeap&) = delete;
  CObjectHeap& operator=(const CObjectHeap&) = delete;

  void AddRef() override;
  void Release() override;
  virtual void AddChildRef();
  virtual void ReleaseChild();
  /// Takes a reference unless the last one has gone: for those who know an object without owning it.
  bool tryAddRef();

  /// Lets go of everything that the object holds; its operations fail from then on.
  virtual void reset() = 0;
  virtual void ClearChilds() {}

  /// Exempts the objects that are alive now from `stop`.
  static void start();
  /// Resets, once each, the objects of that class; those of any class for null.
  static void stop(const char* className);

 protected:
  /// The name is not copied.
  explicit CObjectHeap(const char* className);
  virtual ~CObjectHeap();

 private:
  static CRefPtr<CObjectHeap> takeNextToStop(const char* className);
  void removeFromList();

  /// Ordinary references in the low half and child references in the high one, so that both change at once.
  std::atomic<uint64_t> counts_ = 1;
  // The list of the objects of this class that `stop` has yet to reach.
  CObjectHeap** newest_ = nullptr;
  CObjectHeap* previous_ = nullptr;
  CObjectHeap* next_ = nullptr;
};
