// What Java sees of the program's tool bar and its buttons. Main thread only.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "services/heap/identity.h"
#include "services/heap/object_heap.h"
#include "ui/toolbar/toolbar_button.h"

class COrvidPackage;
class CToolbarButton;
class CUI_Toolbar;

/// The program's main tool bar.
class CPictaraToolbar final : public CObjectHeap {
 public:
  CPictaraToolbar() : CObjectHeap("PictaraToolbar") {}
  void reset() override {}

  /// Null, with an error, when the program has none.
  static CUI_Toolbar* find();

  bool countButtons(int32_t* count) const;
  bool getButton(int32_t index, CToolbarButton** button) const;
  /// The first with that command.
  bool getButtonByID(int32_t command, CToolbarButton** button) const;
  /// For a button that is on no tool bar yet.
  bool addButton(int32_t index, CToolbarButton* button);
  bool removeButtonAt(int32_t index);
  bool addSeparator(int32_t index);
};

/// A button of the main tool bar, or one that Java has made for it. Once it has been removed, everything fails.
class CToolbarButton final : public CObjectHeap {
 public:
  explicit CToolbarButton(const CUI_ToolbarButton& shown) : CObjectHeap("ToolbarButton"), serial_(shown.getSerial()) {}
  explicit CToolbarButton(std::unique_ptr<CUI_ToolbarButton> made)
      : CObjectHeap("ToolbarButton"), serial_(made->getSerial()), made_(std::move(made)) {}
  void reset() override {}

  /// These two are for any thread.
  uint32_t hashCode() const { return identityHash(serial_); }
  bool equals(const CToolbarButton* other) const { return serial_ == other->serial_; }

  /// Null, with an error, when it has been removed.
  CUI_ToolbarButton* find() const;

  bool getPixmapPack(int32_t style, COrvidPackage** pixmap) const;
  /// Keeps the old picture when it fails.
  bool setPixmapPack(int32_t style, const COrvidPackage* pixmap);
  bool setEnabled(bool enabled);
  bool getTooltip(CXString* text) const;
  bool setTooltip(const CXString& text);
  /// Nothing unless it is a text field.
  bool getText(std::optional<CXString>* text) const;

 private:
  friend class CPictaraToolbar;

  const int32_t serial_;
  /// Until it is on the tool bar, which then owns it.
  std::unique_ptr<CUI_ToolbarButton> made_;
};
