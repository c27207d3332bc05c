#include "apps/folionix/java/event_manager.h"

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/java/application_peer.h"
#include "apps/folionix/java/cataloging_progress.h"
#include "apps/folionix/java/in_turn.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/thread/main_thread.h"
#include "base/util/scope_guard.h"
#include "framework/events/attachment.h"
#include "interfaces/notify/super_collection_events.h"
#include "interfaces/notify/update_source.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/com/com_object.h"
#include "ui/toolbar/toolbar.h"

namespace {

using Clock = std::chrono::steady_clock;
namespace java_application = JPictaraApplication;

/// How long a context menu waits for what extensions add to it.
constexpr std::chrono::milliseconds kMenuPatience{500};
/// How long all else that the user does waits while extensions carry out a command.
constexpr std::chrono::seconds kCommandPatience{2};
/// How long extensions may hold up a cataloging run at each end, and keep a catalog from closing.
constexpr std::chrono::seconds kPatience{30};

/// Does what extensions ask of the main thread until that is over or has lasted too long. Input waits meanwhile.
void serveExtensions(const std::function<bool()>& isOver, std::chrono::milliseconds patience) {
  const auto end = Clock::now() + patience;
  for (auto left = patience; !isOver() && left.count() > 0;) {
    waitAndRunMainThreadActions(static_cast<uint32_t>(left.count()));
    left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now());
  }
}

}  // namespace

void CommandSet::set(int32_t command, bool on) {
  const std::scoped_lock guard(lock_);
  if (on && command >= 0) {
    commands_.insert(command);
  } else {
    commands_.erase(command);
  }
}

bool CommandSet::contains(int32_t command) const {
  const std::scoped_lock guard(lock_);
  return commands_.contains(command);
}

/// Hears of the records of a window's catalogs, on any thread. The collection holds it until it closes.
class CJavaEventManager::RecordReporter final : public ComObject<INotifyTableRecordsSC> {
 public:
  RecordReporter(CJavaVM& vm, int32_t windowID) : vm_(&vm), windowID_(windowID) {}

  void stop() {
    const std::scoped_lock guard(lock_);
    vm_ = nullptr;
  }

 private:
  HRESULT recordAdded(int32_t catalogID, int32_t recordID) override {
    return report<&java::RecordCollection::fireRecordAdded>(catalogID, recordID);
  }
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID) override {
    return report<&java::RecordCollection::fireRecordModified>(catalogID, recordID);
  }
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID) override {
    return report<&java::RecordCollection::fireRecordDeleted>(catalogID, recordID);
  }

  template <const Member* event>
  HRESULT report(int32_t catalogID, int32_t recordID) {
    const std::scoped_lock guard(lock_);
    if (vm_) {
      vm_->PostAction(newJavaEvent([windowID = windowID_, recordID, catalogID] {
        java_application::FireRecordEvent(*event, windowID, recordID, catalogID);
      }));
    }
    return S_OK;
  }

  std::mutex lock_;
  CJavaVM* vm_;
  const int32_t windowID_;
};

CJavaEventManager* CJavaEventManager::gInstance = nullptr;

CJavaEventManager::CJavaEventManager(CJavaVM& vm) : vm_(vm) {
  gInstance = this;
  install(this);
}

CJavaEventManager::~CJavaEventManager() {
  for (const auto& [windowID, reporter] : reporters_) reporter->stop();
  install(nullptr);
  gInstance = nullptr;
}

// ---- Commands

CUI_MenuItem* CJavaEventManager::FindMenuItem(int32_t command) const {
  CUI_MenuItem* item = nullptr;
  if (CUI_MenuBar::Instance()->getMenuItemByCommand(command, &item)) return item;
  if (CUI_MenuItem* const held = heldMenus_.findItem(command)) return held;
  return contextMenu_ && contextMenu_->getMenuItemByCommand(command, &item) ? item : nullptr;
}

bool CJavaEventManager::HandleCommand(int32_t command) {
  if (runningDefault_ || !vm_.IsServing()) return false;
  if (menuCommands_.contains(command)) {
    CUI_MenuItem* const item = FindMenuItem(command);
    return !item || PostCommand([item = shareMainThreadObject(item)] { java_application::FireHandleAction(*item); });
  }
  CUI_AbstractToolbarButton* button = nullptr;
  return toolbarCommands_.contains(command) &&
         CApplication::Instance()->GetToolbar()->getButtonByID(command, &button) &&
         PostCommand([shown = makeObject<CToolbarButton>(*button->getButton())] {
           java_application::FireHandleAction(*shown);
         });
}

/// The command is meant for what is selected now, and not for where the user's next keys lead.
bool CJavaEventManager::PostCommand(std::function<void()> work) {
  const auto isOver = std::make_shared<bool>(false);
  const bool posted = Post([work = std::move(work), isOver] {
    work();
    postToMainThread([isOver] { *isOver = true; });
  });
  if (posted) serveExtensions([&] { return *isOver; }, kCommandPatience);
  return posted;
}

void CJavaEventManager::RunDefaultCommand(int32_t command) {
  const ScopedValue runningDefault(runningDefault_, true);
  ZT_M_Commander* const target = ZT_M_Commander::GetSafeCurrentTarget();
  if (!target) {
    CApplication::Instance()->DoMenuCommand(command);
  } else if (target->DoEventAttachments(kEvent_MenuCommand, command)) {
    target->DoMenuCommand(command);
  }
}

bool CJavaEventManager::IsCustomCommand(int32_t command) {
  if (!vm_.IsServing()) return false;
  if (!menuCommands_.contains(command)) {
    return toolbarCommands_.contains(command) && !disabledToolbarCommands_.contains(command);
  }
  const CUI_MenuItem* const item = FindMenuItem(command);
  return !item || item->isEnabled();
}

bool CJavaEventManager::CallPLX(const CXString& plugInClass, const CXString& command, CXString* result,
                                CXString* errorText) {
  return vm_.IsServing() && vm_.GetCalls().CallPLX(plugInClass, command, result, errorText);
}

// ---- Catalogs

void CJavaEventManager::FireCatalogOpened(int32_t windowID, int32_t catalogID) {
  WatchRecords(windowID);
  if (!java_application::g_bUseCustomCatalogListener) return;
  Post([=] { java_application::FireCatalogOpened(windowID, catalogID); });
}

void CJavaEventManager::FireCatalogsReopened(int32_t windowID) {
  if (const auto former = reporters_.extract(windowID)) former.mapped()->stop();
  WatchRecords(windowID);
}

void CJavaEventManager::WatchRecords(int32_t windowID) {
  const CApplication* application = CApplication::Instance();
  const CCollectionWindow* window = application ? application->FindCollectionWindow(windowID) : nullptr;
  if (!window || reporters_.contains(windowID)) return;
  std::erase_if(reporters_, [&](const auto& entry) { return !application->FindCollectionWindow(entry.first); });
  const auto source = queryInterface<IUpdateSource>(window->GetCollection()->peekIAssetTagSuperCollection());
  if (!source) return;
  const CInterfacePtr<RecordReporter> reporter = makeObject<RecordReporter>(vm_, windowID);
  source->addListener(INotifyTableRecordsSC::kIID, static_cast<INotifyTableRecordsSC*>(reporter.get()));
  reporters_[windowID] = reporter;
}

bool CJavaEventManager::FireCatalogClosed(int32_t windowID, int32_t catalogID) {
  if (!java_application::g_bUseCustomCatalogListener || !vm_.IsServing()) return false;
  const bool posted = Post([=] {
    if (java_application::FireCatalogClosed(windowID, catalogID)) return;
    postToMainThread([=] { CatalogClosedOver(windowID, catalogID); });
  });
  if (posted) closings_.push_back({windowID, catalogID, Clock::now() + kPatience});
  return posted;
}

bool CJavaEventManager::CatalogClosedOver(int32_t windowID, int32_t catalogID) {
  const auto isThis = [=](const Closing& closing) {
    return closing.windowID == windowID && closing.catalogID == catalogID;
  };
  if (gInstance) std::erase_if(gInstance->closings_, isThis);
  CCollectionWindow* window = CApplication::Instance()->FindCollectionWindow(windowID);
  CRefPtr<CCatalog> catalog;
  if (!window || !window->GetCollection()->getCatalogByID(catalogID, catalog.out())) return false;
  doInTurn([self = window->GetWeakPointer(), catalogID] {
    const auto shown = std::static_pointer_cast<CCollectionWindow>(self.lock());
    if (shown && !shown->IsCloseInProgress()) shown->RemoveCatalog(catalogID);
  });
  return true;
}

void CJavaEventManager::OnIdle() {
  if (!vm_.IsServing()) ReleaseCallers();
  for (const Closing& closing : std::vector(closings_)) {
    const ErrorSilencer silence;
    if (!vm_.IsServing() || Clock::now() >= closing.deadline) CatalogClosedOver(closing.windowID, closing.catalogID);
  }
}

void CJavaEventManager::FireCatalogingStarted(CCatalogCollection& catalog) {
  if (!java_application::g_bUseCustomCatalogingListener) return;
  vm_.PostAndWait(
      [catalog = CRefPtr<CCatalogCollection>(&catalog), thread = static_cast<int32_t>(cthGetCurrentThreadID())] {
        java_application::FireCatalogingStarted(thread, *catalog.get());
      },
      kPatience);
  JUICatalogingProgress::Attach(catalog);
}

void CJavaEventManager::FireCatalogingFinished(CCatalogCollection& catalog) {
  JUICatalogingProgress::Detach(catalog);
  if (!java_application::g_bUseCustomCatalogingListener) return;
  vm_.PostAndWait(
      [thread = static_cast<int32_t>(cthGetCurrentThreadID())] { java_application::FireCatalogingFinished(thread); },
      kPatience);
}

// ---- Windows

void CJavaEventManager::FireFrontCollectionChanged() {
  const CApplication* application = CApplication::Instance();
  const CCollectionWindow* window = application ? application->GetFrontCollectionWindow() : nullptr;
  const int32_t windowID = window ? window->GetWindowID() : -1;
  const int32_t tabID = window && window->GetCategoryView() ? window->GetCategoryView()->GetCurrentTabID() : -1;
  Post([=] {
    java_application::FireFrontCollectionChanged();
    if (windowID != -1) java_application::FireRecordSelectionChanged(windowID, kFirstRecordView);
    if (tabID != -1) java_application::FireCategorySelectionChanged(windowID, tabID);
  });
}

void CJavaEventManager::FireThumbnailClicked(int32_t windowID, int32_t viewID, int32_t recordID) {
  Post([=] { java_application::FireThumbnailClicked(windowID, viewID, recordID); });
}

void CJavaEventManager::FireRecordSelectionChanged(int32_t windowID, int32_t viewID) {
  Post([=] { java_application::FireRecordSelectionChanged(windowID, viewID); });
}

void CJavaEventManager::FireCategorySelectionChanged(int32_t windowID, int32_t tabID) {
  Post([=] { java_application::FireCategorySelectionChanged(windowID, tabID); });
}

void CJavaEventManager::FireCategoryEvent(CategoryEvent event, int32_t windowID, int32_t tabID, int32_t categoryID,
                                          int32_t catalogID) {
  Post([=] {
    const Member& method = event == CategoryEvent::kAdded     ? java::CategoryCollection::fireCategoryAdded
                           : event == CategoryEvent::kDeleted ? java::CategoryCollection::fireCategoryDeleted
                                                              : java::CategoryCollection::fireCategoryModified;
    java_application::FireCategoryEvent(method, windowID, tabID, categoryID, catalogID);
  });
}

// ---- Context menus

void CJavaEventManager::FireContextMenuCreated(CUI_Menu& menu, const ContextMenuPlace& place) {
  contextMenu_ = &menu;
  if (vm_.IsServing()) heldMenus_.apply(place, menu);
  contextMenuDone_ = !java_application::g_bUseCustomContextMenuListener || !vm_.IsServing() ||
                     !Post([menu = shareMainThreadObject(&menu), place] {
                       java_application::FireContextMenuEvent(java::Application::fireContextMenuCreated, *menu, place);
                       postToMainThread([menu] {
                         if (gInstance) gInstance->MenuCreatedOver(*menu);
                       });
                     });
  serveExtensions([this] { return contextMenuDone_; }, kMenuPatience);
  menu.cleanPLXItems();
}

void CJavaEventManager::MenuCreatedOver(const CUI_Menu& menu) { contextMenuDone_ |= contextMenu_.get() == &menu; }

void CJavaEventManager::FireContextMenuDeleted(CUI_Menu& menu, const ContextMenuPlace& place) {
  if (!java_application::g_bUseCustomContextMenuListener) return;
  Post([menu = shareMainThreadObject(&menu), place] {
    java_application::FireContextMenuEvent(java::Application::fireContextMenuDeleted, *menu, place);
  });
}
