/*
 * Drives the real dialog by simulated clicks and keys against a server kept in a temporary folder,
 * and checks the path that OK delivers. `choose` opens a new dialog, runs the steps once it shows,
 * and leaves a timer to press OK. The server belongs to the fixture, so what one `choose` changes
 * is there for the next one in the same test. The last test checks the path rules alone, without a
 * dialog.
 */
#include "operations/server_files/file_chooser_dialog.h"

#include <set>

#include "base/values/pack_access.h"
#include "framework/controls/combo_popup_menu.h"
#include "platform/com/com_object.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "ui/list/list_control.h"

namespace {

namespace fs = std::filesystem;

/// A server whose volumes "/a" and "/b" lie in a temporary folder.
class Server final : public ComObject<IRemoteFileManager> {
 public:
  Server() {
    for (const char* folder : {"/a/x/y", "/b"}) fs::create_directories(local(folder));
    root.write("a/x/z.kcf", "");
  }

  // Joined as text, because the `/` of `fs::path` would drop the root before a path that starts
  // with a slash.
  fs::path local(const CXString& path) const { return root.path() + path.toUtf8(); }

  HRESULT getPlatform(int32_t* platform) override {
    *platform = 1;
    return S_OK;
  }
  HRESULT listFolder(const CXString& path, int32_t, int32_t, const CXString&, IPack** entries) override {
    const auto list = newListPack();
    // A directory iterator has no fixed order, and the tests click rows by number. The set sorts
    // by path, so `/a/x` gives `y`, then `z.kcf`.
    for (const fs::path& entry : std::set<fs::path>(fs::directory_iterator(local(path)), {})) {
      list->listAppendPack(describe(entry));
    }
    return list.handOut(entries);
  }
  HRESULT listVolumes(IPack** volumes) override {
    const auto list = newListPack();
    for (const char* path : {"/a", "/b"}) list->listAppendPack(packs::record(remote_file::kVolumePath, CXString(path)));
    return list.handOut(volumes);
  }
  // Lies outside both volumes, so a dialog that starts in `/a` cannot have got that folder from
  // here.
  HRESULT getCurrentFolder(CXString* path) override {
    *path = "/elsewhere";
    return S_OK;
  }
  // Makes a folder with another name than the one asked for, so a caller that ignores `created`
  // goes on with a path that does not exist.
  HRESULT createFolder(const CXString& path, int32_t, int32_t, CXString* created) override {
    *created = path + " (2)";
    return toResult(fs::create_directory(local(*created)));
  }
  HRESULT deleteFolder(const CXString& path) override { return toResult(fs::remove(local(path))); }
  HRESULT renameFolder(const CXString& path, const CXString& newPath) override {
    fs::rename(local(path), local(newPath));
    return S_OK;
  }
  HRESULT getFileInfo(const CXString& path, IPack** information) override {
    return fs::exists(local(path)) ? describe(local(path)).handOut(information) : E_FAIL;
  }

  const TempFolder root;

 private:
  static CInterfacePtr<IPack> describe(const fs::path& entry) {
    return packs::record(remote_file::kName, CXString(entry.filename().string()), remote_file::kKinds,
                         fs::is_directory(entry) ? remote_file::kFolder : remote_file::kFile);
  }
};

enum Item : int32_t { kList = 3, kUp = 8, kNewFolder = 9, kFavorites = 11, kRename = 12 };

void clickRow(CUI_Dialog& dialog, int32_t row) {
  CUI_Listview* const list = dialog.GetItemPane<CUI_ListControl>(kList)->GetListview();
  // Five pixels below the top of the row, for a list that is not scrolled: with rows 20 high, row
  // 1 is hit at 25.
  click(*list->GetPlatformWindow(), {40, row * list->GetItemHeight() + 5});
}

class FileChooser : public GuiTest {
 protected:
  /// The path that the user has chosen by `steps` and OK.
  std::string choose(const CXString& start, const std::function<void(CUI_Dialog&)>& steps = {}) {
    // Gives its default answer to any question that covers the dialog first.
    gui::Timer confirm([] {
      if (auto* chooser = dynamic_cast<CFileChooserDialog*>(frontDialog())) return clickItem(*chooser, kDialogOK);
      if (frontDialog()) pressKey("Return");
    });
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      if (steps) steps(dialog);
      // Queued behind the input of the steps, so that OK does not come before their clicks and
      // keys have been handled.
      thenRun([&] { confirm.start(std::chrono::milliseconds(20)); });
    });
    // Stays as it is unless the dialog ends with OK, so a cancel shows up in the comparison.
    CXString path = "cancelled";
    CFileChooserDialog(nullptr, server, "Choose", remote_file::kAll, start, &path).DoModalDialog();
    return path.toUtf8();
  }

  const CInterfacePtr<Server> server = makeObject<Server>();
};

TEST_F(FileChooser, StartsInTheNearestFolderOfAVolume) {
  EXPECT_EQ(choose("//a//x/z.kcf"), "/a/x");
  EXPECT_EQ(choose("/b"), "/b");
  // The lookup of the missing folder fails, and the dialog falls back to the first volume, not to
  // the parent `/b`.
  EXPECT_EQ(choose("/b/missing"), "/a");
}

TEST_F(FileChooser, MovesAboutAndJoinsRowAndName) {
  const auto favorite = [](int16_t entry) {
    return [=](CUI_Dialog& dialog) { dialog.GetItemPane<ZT_ComboPopupMenu>(kFavorites)->SetControlVal(entry); };
  };
  // The entries count from 1 and run `/a`, `x`, `y`, `/b`: the folders on the way down stand
  // between their volume and the next.
  EXPECT_EQ(choose("/a/x/y", favorite(2)), "/a/x");
  EXPECT_EQ(choose("/a/x/y", favorite(4)), "/b");
  EXPECT_EQ(choose("/a/x", [](CUI_Dialog& dialog) { clickItem(dialog, kUp); }), "/a");
  EXPECT_EQ(choose("/a",
                   [](CUI_Dialog& dialog) {
                     // Row 0 of `/a` is the folder `x`, which Return opens. Row 1 is then `z.kcf`
                     // in the new list.
                     clickRow(dialog, 0);
                     pressKey("Return");
                     clickRow(dialog, 1);
                   }),
            "/a/x/z.kcf");
  EXPECT_EQ(choose("/a/x",
                   [](CUI_Dialog& dialog) {
                     // The typed name must survive the click on the folder `y`, since the result
                     // joins the two.
                     typeText(u"new.kcf");
                     clickRow(dialog, 0);
                   }),
            "/a/x/y/new.kcf");
}

TEST_F(FileChooser, MakesRenamesAndDeletesFolders) {
  const auto makeAndRename = [](CUI_Dialog& dialog) {
    clickItem(dialog, kNewFolder);
    pressKey("F2");
    typeText(u"dropped");
    pressKey("Escape");
    // Queued as well: called directly, it would run before the keys above and not see the editing
    // ended.
    thenRun([&dialog] { dialog.EnableButtons(); });
    clickItem(dialog, kRename);
    typeText(u"kept");
    pressKey("Return");
  };
  EXPECT_EQ(choose("/a/x", makeAndRename), "/a/x/kept");
  EXPECT_TRUE(fs::exists(server->local("/a/x/kept")));

  const auto deleteFirst = [](CUI_Dialog& dialog) {
    clickRow(dialog, 0);
    pressKey("BackSpace");
  };
  // Nobody agrees here, so the timer answers the question with Return, whose default keeps the
  // folder.
  choose("/a/x", deleteFirst);
  EXPECT_TRUE(fs::exists(server->local("/a/x/kept")));
  std::optional<WhenDialogShows> agreeing;
  const auto agree = [&](CUI_Dialog& dialog) {
    // The hook is set only once the chooser is up, or it would meet the chooser instead of the
    // question. It lives outside the lambda because the question comes after the lambda has
    // returned.
    thenRun([&] { agreeing.emplace([](CUI_Dialog& question) { question.EndDialog(kDialogOK); }); });
    deleteFirst(dialog);
  };
  EXPECT_EQ(choose("/a/x", agree), "/a/x");
  EXPECT_FALSE(fs::exists(server->local("/a/x/kept")));
}

TEST(ServerPathsTest, FollowTheServersPlatform) {
  const ServerPaths windows(remote_file::kWindowsPlatform);
  const ServerPaths posix(1);
  const std::vector<CXString> below = {"b"};
  EXPECT_EQ(windows.namesBelow("c:\\A", "C:\\a\\b"), below);
  EXPECT_EQ(posix.namesBelow("/", "/b"), below);
  // Case counts here, and whole names are compared, so `/ab` is not below `/a` although the text
  // begins alike.
  EXPECT_FALSE(posix.namesBelow("/A", "/a/b") || posix.namesBelow("/a", "/ab"));
  EXPECT_EQ(posix.getParentFolder("/a"), CXString("/"));
  EXPECT_FALSE(posix.getParentFolder("/") || windows.getParentFolder("C:"));
}

}  // namespace
