// What the Java objects of windows stand for. The peer of a window's records or categories names them by numbers, so it
// may outlive the window. Menus belong to the main thread, which lets go of them.
#pragma once

#include "base/java/java_values.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "java/api.h"
#include "services/heap/object_heap.h"
#include "ui/menus/menu_bar.h"

/// The records of one view of a collection window.
class CRecordCollection final : public CObjectHeap {
 public:
  CRecordCollection(int32_t windowID, int32_t viewID)
      : CObjectHeap("RecordCollection"), windowID_(windowID), viewID_(viewID) {}
  void reset() override {}

  int32_t GetWindowID() const { return windowID_; }
  /// `JavaHost::kFirstRecordView`, or the view's own number.
  int32_t GetViewID() const { return viewID_; }

 private:
  const int32_t windowID_;
  const int32_t viewID_;
};

/// The category tree of one tab of a collection window.
class CCategoryCollection final : public CObjectHeap {
 public:
  CCategoryCollection(int32_t windowID, int32_t tabID)
      : CObjectHeap("CategoryCollection"), windowID_(windowID), tabID_(tabID) {}
  void reset() override {}

  int32_t GetWindowID() const { return windowID_; }
  int32_t GetTabID() const { return tabID_; }

 private:
  const int32_t windowID_;
  const int32_t tabID_;
};

/// The program's collection windows, whichever there are.
class CRecordCollections final : public CObjectHeap {
 public:
  CRecordCollections() : CObjectHeap("RecordCollections") {}
  void reset() override {}
};

/// The program's main tool bar.
class CPictaraToolbar final : public CObjectHeap {
 public:
  CPictaraToolbar() : CObjectHeap("PictaraToolbar") {}
  void reset() override {}
};

/// A button of the main tool bar. It is found by its command, so that one which has been removed is not.
class CToolbarButton final : public CObjectHeap {
 public:
  explicit CToolbarButton(int32_t command) : CObjectHeap("ToolbarButton"), command_(command) {}
  void reset() override {}

  int32_t GetCommand() const { return command_; }

 private:
  const int32_t command_;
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
