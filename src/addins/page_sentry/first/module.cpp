// The module for the first versions of InDesign, which have no signals for saving: an observer is attached to each
// document that is made or opened.
#include "addins/page_sentry/common/plug_in.h"

using namespace page_host;

namespace {

constexpr NotesScope kScope{.hasPathConverter = false};

enum Service : int32_t { kNewDocument = 3585, kOpenDocument = 3586 };
enum Change : int32_t { kClosing = 3590, kSaved = 3591, kSavedAs = 3592, kSavedACopy = 3604 };
// Classes and parts are numbered apart, so 0x54900 can stand for both a class and a part. There is
// no part 0x54901, because both responder classes use kResponderPart.
enum Class : int32_t { kNewResponder = 0x54900, kOpenResponder = 0x54901, kObserver = 0x54902 };
enum Part : int32_t { kResponderPart = 0x54900, kObserverPart = 0x54902 };
constexpr int32_t kProtocol = IDocument::kID;

// Sits on a kObserver object beside the IUIDHolder that names its document. The document is looked
// up through that holder on each call, and no pointer to it is kept.
class PageSentryObserver final : public IObserver {
 public:
  explicit PageSentryObserver(IObject* boss) : boss_(boss) {}

  // The holder must have its UIDRef before this is called, or there is no document to attach to.
  void Attach() override {
    if (auto* subject = query<ISubject>(document().instantiate())) subject->AttachObserver(this, kProtocol, kID);
  }
  void Detach() override {
    if (auto* subject = query<ISubject>(document().instantiate())) subject->DetachObserver(this, kProtocol, kID);
  }

  void Update(int32_t change, int32_t protocol, IObject* changedBy) override {
    if (protocol != kProtocol) return;
    if (change == kClosing) return Detach();
    const UIDRef saved = document();
    if (!saved.database) return;
    if (change == kSaved) {
      // A plain save goes to the document's own file, so its database knows the path.
      noteDocument(hostOfModule(), kScope, saved, saved.database->GetFilePath());
    } else if (change == kSavedAs || change == kSavedACopy) {
      // Here the path comes from the object that was sent with the change, since a copy goes to
      // another file than the document's own.
      if (auto* file = query<IFilePath>(changedBy)) noteDocument(hostOfModule(), kScope, saved, file->GetPath());
    }
  }

 private:
  UIDRef document() const {
    auto* holder = query<IUIDHolder>(boss_);
    return holder ? holder->GetUIDRef() : UIDRef();
  }

  IObject* const boss_;
};

class PageSentryResponder final : public IResponder {
 public:
  explicit PageSentryResponder(IObject*) {}

  void Respond(ISignalManager* signal) override {
    constexpr int32_t kNewData = 3607;
    constexpr int32_t kOpenData = 3608;
    const int32_t service = signal->GetServiceID();
    if (service != kNewDocument && service != kOpenDocument) return;
    // Each service has its data under an ID of its own, and the cast relies on asking for the one
    // that matches.
    auto* data =
        static_cast<IDocumentSignalData*>(signal->QueryInterface(service == kNewDocument ? kNewData : kOpenData));
    const UIDRef document = data ? data->GetDocument() : UIDRef();
    if (!query<IDocument>(document.instantiate())) return;
    IObject* const boss = hostOfModule().CreateObject(kObserver);
    auto* holder = query<IUIDHolder>(boss);
    auto* observer = query<IObserver>(boss);
    if (!holder || !observer) return;
    // Attach finds the document through the holder, so the holder has to be filled first.
    holder->SetUIDRef(document);
    observer->Attach();
  }
};

// Parts that the program brings itself.
constexpr int32_t kNewDocumentProvider = 0xE1A;
constexpr int32_t kOpenDocumentProvider = 0xE1B;
constexpr int32_t kUIDHolder = 0x100D;

// The two responder classes differ only in the provider that ties them to a service. They share
// one part, and Respond tells the services apart by their ID.
constexpr InterfaceOfClass kOfNewResponder[] = {{IServiceProvider::kID, kNewDocumentProvider},
                                                {IResponder::kID, kResponderPart}};
constexpr InterfaceOfClass kOfOpenResponder[] = {{IServiceProvider::kID, kOpenDocumentProvider},
                                                 {IResponder::kID, kResponderPart}};
// PageSentryObserver finds its document only because the holder is part of the same class.
constexpr InterfaceOfClass kOfObserver[] = {{IObserver::kID, kObserverPart}, {IUIDHolder::kID, kUIDHolder}};
constexpr BossClass kClasses[] = {
    {kNewResponder, kOfNewResponder}, {kOpenResponder, kOfOpenResponder}, {kObserver, kOfObserver}};
constexpr Implementation kImplementations[] = {implementedBy<PageSentryResponder, IResponder>(kResponderPart),
                                               implementedBy<PageSentryObserver, IObserver>(kObserverPart)};

}  // namespace

PAGE_SENTRY_EXPORT IPlugIn* GetPlugIn() {
  // Made at the first call; later calls get the same object.
  static PageSentryPlugIn plugIn(kClasses, kImplementations);
  return &plugIn;
}
