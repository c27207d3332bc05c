// What the Java objects of windows, menus and the tool bar stand for. Menus belong to the main thread, which lets go of
// them.
#pragma once

#include "apps/folionix/java/category_collection.h"
#include "apps/folionix/java/record_collection.h"
#include "apps/folionix/java/toolbar_peers.h"
#include "base/java/java_values.h"
#include "base/java/java_vm.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "java/api.h"
#include "ui/menus/menu_bar.h"

/// The program's collection windows, whichever there are.
class CRecordCollections final : public CObjectHeap {
 public:
  CRecordCollections() : CObjectHeap("RecordCollections") {}
  void reset() override {}

  // Main thread only.
  int32_t countRecordCollections() const;
  bool getRecordCollection(int32_t index, CRecordCollection** collection) const;
};

template <class T>
struct MainThreadPeerCounting {
  static void add(T* object) { object->AddRef(); }
  /// The garbage collector's thread would delete the object with the last reference.
  static void release(T* object) {
    if (isMainThread()) {
      object->Release();
    } else {
      postToMainThread([object] { object->Release(); });
    }
  }
};
template <>
struct PeerCounting<CUI_MenuBar> : MainThreadPeerCounting<CUI_MenuBar> {};
template <>
struct PeerCounting<CUI_Menu> : MainThreadPeerCounting<CUI_Menu> {};
template <>
struct PeerCounting<CUI_MenuItem> : MainThreadPeerCounting<CUI_MenuItem> {};
template <>
struct PeerCounting<CToolbarButton> : MainThreadPeerCounting<CToolbarButton> {};

/// For work that another thread does, and may throw away.
template <class T>
std::shared_ptr<T> shareMainThreadObject(T* object) {
  PeerCounting<T>::add(object);
  return {object, PeerCounting<T>::release};
}

template <>
struct PeerClass<CRecordCollection> {
  using Class = java::RecordCollection;
};
template <>
struct PeerClass<CCategoryCollection> {
  using Class = java::CategoryCollection;
};
template <>
struct PeerClass<CRecordCollections> {
  using Class = java::RecordCollections;
};
template <>
struct PeerClass<CPictaraToolbar> {
  using Class = java::Toolbar;
};
template <>
struct PeerClass<CUI_MenuBar> {
  using Class = java::MenuBar;
};
template <>
struct PeerClass<CUI_Menu> {
  using Class = java::Menu;
};
template <>
struct PeerClass<CUI_MenuItem> {
  using Class = java::MenuItem;
};
template <>
struct PeerClass<CToolbarButton> {
  using Class = java::ToolbarButton;
};

/// For natives that Java declares to return any object, whose work is done on the main thread. No peer gives null.
template <class T, class Find>
bool findObjectInMainThread(const Find& find, jobject* result) {
  T* found = nullptr;
  JNIEnv* env = nullptr;
  if (!callNativeInMainThread([&] { return find(&found); })) return false;
  const PeerRef<T> owner(found);
  return jniAttachCurrentThread(&env) && toJavaObject(env, found, result);
}
