// What the modules share: the object that the program asks for, and the responder to its signals.
#pragma once

#include "addins/page_sentry/common/document_notes.h"

inline constexpr int32_t kPageSentryID = 0x54900;

/// Of the program that has loaded this module.
page_host::IHost& hostOfModule();

/// Its tables outlive it.
class PageSentryPlugIn final : public page_host::IPlugIn {
 public:
  constexpr PageSentryPlugIn(std::span<const page_host::BossClass> classes,
                             std::span<const page_host::Implementation> implementations)
      : classes_(classes), implementations_(implementations) {}

  int32_t GetPlugInID() override { return kPageSentryID; }
  std::span<const page_host::BossClass> GetClasses() override { return classes_; }
  std::span<const page_host::Implementation> GetImplementations() override { return implementations_; }
  void Load(page_host::IHost* host) override;

 private:
  const std::span<const page_host::BossClass> classes_;
  const std::span<const page_host::Implementation> implementations_;
};

/// `Part` implements `Interface`, and is made from the whole object.
template <class Part, class Interface>
constexpr page_host::Implementation implementedBy(int32_t id) {
  return {id, [](page_host::IObject* boss) -> void* { return static_cast<Interface*>(new Part(boss)); },
          [](void* part) { delete static_cast<Part*>(static_cast<Interface*>(part)); }};
}

#define PAGE_SENTRY_EXPORT extern "C" __attribute__((visibility("default")))
