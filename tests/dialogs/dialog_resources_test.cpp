// Every dialog of the project, and one that holds every kind of item, must lay out soundly.
#include "base/error/error.h"
#include "platform/gui/font.h"
#include "platform/system/file.h"
#include "platform/system/folders.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/dialog_layout.h"
#include "ui/dialogs/dialog_loader.h"
#include "ui/dialogs/dialog_metrics.h"
#include "ui/dialogs/item_cache.h"

namespace {

namespace fs = std::filesystem;
using enum DialogItemKind;

std::string nameOf(const tDialogItemRec& item) {
  return "item " + std::to_string(item.id) + " '" + item.text.toUtf8() + "'";
}

// Edges that only touch do not count: a right edge at 50 beside a left edge at 50 fails 50 < 50.
bool overlap(const gui::Rect& a, const gui::Rect& b) {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

// Shared edges are allowed here, so a rectangle also holds one of its own size and place.
bool holds(const gui::Rect& outer, const gui::Rect& inner) {
  return outer.left <= inner.left && outer.top <= inner.top && inner.right <= outer.right &&
         inner.bottom <= outer.bottom;
}

/// Items that refer to each other's place may be meant to take turns there.
bool takeTurns(const tDialogItemRec& a, const tDialogItemRec& b) { return a.yRef != 0 || b.yRef != 0; }

// Checks just the kinds whose text is a fixed label. Edit fields, lists and buttons with a picture
// return early, as their text may be absent or longer than the frame.
void expectWholeText(const tDialogItemRec& item) {
  const bool isChoice = item.type == kRadio || item.type == kCheckBox;
  const bool isTextButton = item.type == kButton && item.image == 0 && item.imageFile.isEmpty();
  if (!isChoice && !isTextButton && item.type != kStatic && item.type != kGroupBox) return;
  const gui::Rect frame = item.pane->GetPortBoundsRect();
  // Radios and check boxes give up part of their width to the box: in a frame 120 wide with a
  // choiceBoxWidth of 20, the text has 100.
  const int32_t room = frame.width() - (isChoice ? dm.choiceBoxWidth : 0);
  // Only items of more than one line may wrap. A single line that is too long therefore shows up
  // as too wide, and a wrapped text with too many lines as too high.
  const gui::Size needed = gui::Font().measure(item.text, room, {.wordBreak = item.lines > 1, .mnemonics = true});
  EXPECT_LE(needed.width, room) << nameOf(item);
  EXPECT_LE(needed.height, frame.height()) << nameOf(item);
}

void expectSoundLayout(CUI_Dialog& dialog) {
  std::vector<tDialogItemRec> items = dialog.GetDescription().items;
  // The checks below reach through pane, so items without one have to go first.
  std::erase_if(items, [](const tDialogItemRec& item) { return !item.pane; });
  for (auto item = items.begin(); item != items.end(); ++item) {
    const gui::Rect frame = item->pane->GetPortBoundsRect();
    EXPECT_TRUE(holds(item->pane->GetSuperview()->GetVisibleBounds(), frame)) << nameOf(*item) << " sticks out";
    expectWholeText(*item);
    // Starting behind item compares each pair once. It also means that a group box is recognized
    // as the container only of items that come after it in the list.
    for (auto later = item + 1; later != items.end(); ++later) {
      if (later->parentView != item->parentView || later->page != item->page || takeTurns(*item, *later)) continue;
      const gui::Rect other = later->pane->GetPortBoundsRect();
      // Being deeper is not enough; the item must lie wholly inside the box. With a box from 0 to
      // 100 and a deeper item from 90 to 110, holds is false and overlap true, so the check fails.
      const bool inBox = item->type == kGroupBox && later->level > item->level && holds(frame, other);
      EXPECT_TRUE(inBox || !overlap(frame, other)) << nameOf(*item) << " overlaps " << nameOf(*later);
    }
  }
}

// Checks first that a laid out description survives saving and loading unchanged, then builds the
// real dialog and checks its panes. It writes an item list for the module, so the module should be
// a test copy. A failed ASSERT leaves only this function, and a caller's loop goes on to the next
// dialog.
void expectSoundDialog(const CXString& name, const osFileSpec& module) {
  SCOPED_TRACE(module.toUtf8() + ": " + name.toUtf8());
  DialogDescription fresh;
  DialogDescription cached;
  ASSERT_TRUE(dialogs::LoadDialogItems(name, module, &fresh));
  // The layout has to come before saving, so that the comparison covers its results as well.
  dialogs::layOut(fresh);
  ASSERT_TRUE(dialogs::SaveItemList(name, module, fresh));
  ASSERT_TRUE(dialogs::LoadItemList(name, module, &cached));
  EXPECT_TRUE(cached == fresh);

  CUI_Dialog dialog(nullptr, name, &module);
  ASSERT_TRUE(dialog.IsBuilt());
  // An EXPECT, so that a missing picture is reported and the layout still gets checked.
  EXPECT_EQ(pendingErrorCode(), 0) << "a picture is missing";
  uerIgnoreError();
  expectSoundLayout(dialog);
}

// The extension is tested first, which spares reading other files. An XML file without this
// document type, or one that cannot be read, is no dialog.
bool isDialog(const fs::path& file) {
  return file.extension() == ".xml" &&
         platform::readFile(file).value_or("").find("<!DOCTYPE dialog") != std::string::npos;
}

using DialogResources = GuiTest;

TEST_F(DialogResources, OfTheProjectLayOutWithoutOverlapOrCutText) {
  int count = 0;
  for (const auto& entry : fs::recursive_directory_iterator(fs::path(platform::executablePath()).parent_path())) {
    if (!isDialog(entry.path())) continue;
    // A copy, so that the caches of the installation stay as they are.
    const TestResources copy;
    const fs::path folder = entry.path().parent_path();
    const std::string name = entry.path().stem();
    // Files from the dialog's folder and the one above it end up side by side in the copy, under
    // their bare names.
    for (const fs::path& from : {folder.parent_path(), folder}) {
      for (const auto& file : fs::directory_iterator(from)) {
        const std::string fileName = file.path().filename();
        // Pictures are all taken, since the dialog may use any of them, but of the XML files only
        // the dialog's own and its strings.
        const bool wanted = fileName.ends_with(".png") || fileName.ends_with(".jpg") || fileName == name + ".xml" ||
                            fileName == name + ".Strings.xml";
        if (wanted) copy.write(fileName, platform::readFile(file.path()).value_or(""));
      }
    }
    expectSoundDialog(name, *copy.module());
    ++count;
  }
  // Without this the test would pass if the search found no dialog at all.
  EXPECT_GT(count, 0);
}

TEST_F(DialogResources, TabsGroupsRadiosAndListsLayOutToo) {
  const TestResources resources;
  // The group boxes 20 and 24 surround other items, which is the overlap that expectSoundLayout
  // permits, while the two tabs put items in the same area that it must not compare with each
  // other.
  resources.writeDialog("Dlg All", R"(
    <tabgroup id="10">
      <tab>General
        <group orientation="h"><static id="11" key_id="12">&amp;Name:</static><edit id="12">Holiday</edit></group>
        <group orientation="h"><static same_width="11">Kind of file:</static>
          <popup id="13"><sample>Documents</sample><menuitem>Pictures</menuitem><separator/></popup></group>
        <group orientation="h">
          <groupbox id="20">Apply to
            <radiogroup><radio id="21">The record</radio><radio id="22">The record and its file</radio></radiogroup>
            <checkbox id="23" indent="1">With its side files</checkbox>
          </groupbox>
          <groupbox id="24" checkbox="true">Limit the number
            <up_down_arrow id="25"><sample>1000</sample></up_down_arrow>
          </groupbox>
        </group>
        <radiogroup orientation="h"><radio id="26">Left</radio><radio id="27">Right</radio></radiogroup>
        <edit id="28" lines="3"/>
      </tab>
      <tab>Fields
        <list id="30" lines="5" header="true"><column>Name<sample>A long field name</sample></column><column>Type</column></list>
        <group orientation="h"><progress id="31"/><button id="32">Stop</button></group>
      </tab>
    </tabgroup>
    <group orientation="h"><glue/><button id="2">Cancel</button><button id="1">OK</button></group>)");
  expectSoundDialog("Dlg All", *resources.module());
}

}  // namespace
