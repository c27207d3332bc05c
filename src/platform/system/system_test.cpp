#include <endian.h>
#include <gtest/gtest.h>
#include <linux/capability.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <csignal>
#include <cstring>
#include <fstream>
#include <future>
#include <map>

#include "platform/system/accounts.h"
#include "platform/system/atomic_file.h"
#include "platform/system/copy_draft.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "platform/system/helper_program.h"
#include "platform/system/process.h"
#include "platform/system/settings_store.h"
#include "platform/system/temporary.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace platform {
namespace {

using Names = std::vector<std::string>;

const ProcessStep kReplaceOnFullDisk("replaceOnFullDisk", [](const StepArguments& arguments) {
  std::signal(SIGXFSZ, SIG_IGN);
  const rlimit limit{100000, 100000};
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
  AtomicFile file(arguments[0]);
  EXPECT_FALSE(file.write(std::string(200000, 'x')));
  EXPECT_FALSE(file.commit());
});

TEST(AtomicFile, AFailedWriteLeavesTheOldFile) {
  const TempFolder folder;
  EXPECT_TRUE(kReplaceOnFullDisk.run({folder.write("a", "old")}));
  EXPECT_EQ(folder.read("a"), "old");
  EXPECT_EQ(listFolder(folder.path()), Names{"a"});
}

TEST(AtomicFile, KeepsLinksAndPermissions) {
  const TempFolder folder;
  setPermissions(folder.write("a", "old"), 0640);
  std::filesystem::create_symlink("a", folder / "link");
  ASSERT_TRUE(replaceFile(folder / "link", "new"));
  EXPECT_EQ(readFile(folder / "a"), "new");
  EXPECT_EQ(fileStatus(folder / "a")->permissions, 0640u);
  EXPECT_FALSE(readFile(folder / "a", 2));
}

TEST(AtomicFile, LeavesWhatAnotherProgramHasSavedMeanwhile) {
  const TempFolder folder;
  const std::string path = folder.write("a", "old");
  const FileStatus before = *fileStatus(path);
  AtomicFile first(path);
  AtomicFile second(path);
  ASSERT_TRUE(first.write("new") && first.commitOver(before));
  ASSERT_TRUE(second.write("lost"));
  EXPECT_FALSE(second.commitOver(before));
  EXPECT_EQ(errno, ESTALE);
  EXPECT_EQ(folder.read("a"), "new");

  // One that has saved a part so far.
  const File writer = File::open(path, FileAccess::kWrite);
  AtomicFile third(path);
  ASSERT_TRUE(third.write("lost"));
  EXPECT_FALSE(third.commitOver(*fileStatus(path)));
  EXPECT_EQ(errno, ESTALE);
  EXPECT_EQ(folder.read("a"), "new");
}

/// In the form that the kernel stores: what the owner, user 1234, the group and, at most, anybody in the list may do.
std::string accessList(uint16_t owner, uint16_t user, uint16_t group, uint16_t mask) {
  constexpr uint32_t kNobody = ACL_UNDEFINED_ID;
  const posix_acl_xattr_header header{htole32(POSIX_ACL_XATTR_VERSION)};
  std::string list(reinterpret_cast<const char*>(&header), sizeof header);
  for (const auto& [tag, rights, id] :
       std::initializer_list<std::tuple<int, uint16_t, uint32_t>>{{ACL_USER_OBJ, owner, kNobody},
                                                                  {ACL_USER, user, 1234},
                                                                  {ACL_GROUP_OBJ, group, kNobody},
                                                                  {ACL_MASK, mask, kNobody},
                                                                  {ACL_OTHER, 0, kNobody}}) {
    const posix_acl_xattr_entry entry{htole16(tag), htole16(rights), htole32(id)};
    list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
  }
  return list;
}

TEST(FileSystem, CopiesAndSuccessorsHaveTheAccessListOfTheirFile) {
  constexpr const char* kList = "system.posix_acl_access";
  const TempFolder folder;
  const std::string list = accessList(6, 6, 0, 6);
  const std::string closed = folder.write("closed", "old");
  const std::string plain = folder.write("plain", "old");
  setPermissions(plain, 0640);
  if (!writeAttribute(closed, kList, list)) GTEST_SKIP() << "The file system takes no access lists.";
  // What new files get from their folder.
  ASSERT_TRUE(writeAttribute(folder.path(), "system.posix_acl_default", accessList(7, 7, 7, 7)));

  ASSERT_TRUE(replaceFile(closed, "new") && replaceFile(plain, "new"));
  ASSERT_TRUE(copyFile(closed, folder / "closed copy", Existing::kKeep));
  ASSERT_TRUE(copyFile(plain, folder / "plain copy", Existing::kKeep));
  for (const char* name : {"closed", "closed copy"}) EXPECT_EQ(readAttribute(folder / name, kList), list) << name;
  for (const char* name : {"plain", "plain copy"}) {
    EXPECT_FALSE(readAttribute(folder / name, kList)) << name;
    EXPECT_EQ(fileStatus(folder / name)->permissions, 0640u) << name;
  }
  ASSERT_TRUE(replaceFile(closed, "secret", FilePrivacy::kOwnerOnly));
  ASSERT_TRUE(replaceFile(folder / "new", "secret", FilePrivacy::kOwnerOnly));
  for (const char* name : {"closed", "new"}) {
    EXPECT_FALSE(readAttribute(folder / name, kList)) << name;
    EXPECT_EQ(fileStatus(folder / name)->permissions, 0600u) << name;
  }
}

TEST(FileSystem, ACopyKeepsItsGroupUnlessItsFolderHandsOnAnother) {
  if (::geteuid() != 0) GTEST_SKIP() << "Only root is sure to have a second group.";
  const TempFolder folder;
  const std::string source = folder.write("a", "shared");
  ASSERT_EQ(::chown(source.c_str(), 0, 4322), 0);
  for (const auto& [name, permissions, group] : {std::tuple("plain", 0755, 4322u), std::tuple("team", 02775, 4323u)}) {
    const std::string target = folder / name;
    ASSERT_TRUE(createFolder(target) && ::chown(target.c_str(), 0, 4323) == 0 && setPermissions(target, permissions));
    ASSERT_TRUE(copyFile(source, joinPath(target, "a"), Existing::kKeep));
    struct stat status {};
    ASSERT_EQ(::stat(joinPath(target, "a").c_str(), &status), 0);
    EXPECT_EQ(status.st_gid, group) << name;
  }
}

/// While it lives, this thread cannot give files away, as nobody but root can.
class NoGivingAway {
 public:
  NoGivingAway() {
    ::syscall(SYS_capget, &header_, data_);
    set(data_[0].effective & ~(1u << CAP_CHOWN));
  }
  ~NoGivingAway() { set(data_[0].effective); }
  NoGivingAway(const NoGivingAway&) = delete;
  NoGivingAway& operator=(const NoGivingAway&) = delete;

 private:
  void set(uint32_t effective) {
    __user_cap_data_struct data[] = {data_[0], data_[1]};
    data[0].effective = effective;
    ::syscall(SYS_capset, &header_, data);
  }

  __user_cap_header_struct header_{_LINUX_CAPABILITY_VERSION_3, 0};
  __user_cap_data_struct data_[_LINUX_CAPABILITY_U32S_3]{};
};

TEST(FileSystem, WhoOwnedAFileKeepsItsRightsWhenAnotherUserReplacesIt) {
  if (::geteuid() != 0) GTEST_SKIP() << "Only root can give files away.";
  const TempFolder folder;
  const std::string listed = folder.write("listed", "old");
  const std::string open = folder.write("open", "old");
  setPermissions(open, 0646);
  if (!writeAttribute(listed, "system.posix_acl_access", accessList(6, 6, 4, 6))) {
    GTEST_SKIP() << "The file system takes no access lists.";
  }
  for (const std::string& path : {listed, open}) {
    ASSERT_EQ(::chown(path.c_str(), 4321, 4322), 0);
    const NoGivingAway asAnotherUser;
    ASSERT_TRUE(replaceFile(path, "new"));
  }

  const auto rights = [](const std::string& path) {
    std::map<std::pair<int, uint32_t>, int> found;
    const std::string list = readAttribute(path, "system.posix_acl_access").value_or("");
    for (size_t at = sizeof(posix_acl_xattr_header); at < list.size(); at += sizeof(posix_acl_xattr_entry)) {
      posix_acl_xattr_entry entry;
      std::memcpy(&entry, &list[at], sizeof entry);
      found[{le16toh(entry.e_tag), le32toh(entry.e_id)}] = le16toh(entry.e_perm);
    }
    return found;
  };
  constexpr uint32_t kNobody = ACL_UNDEFINED_ID;
  using Rights = std::map<std::pair<int, uint32_t>, int>;
  EXPECT_EQ(rights(listed), (Rights{{{ACL_USER_OBJ, kNobody}, 6},
                                    {{ACL_USER, 1234}, 6},
                                    {{ACL_USER, 4321}, 6},
                                    {{ACL_GROUP_OBJ, kNobody}, 0},
                                    {{ACL_GROUP, 4322}, 4},
                                    {{ACL_MASK, kNobody}, 6},
                                    {{ACL_OTHER, kNobody}, 0}}));
  EXPECT_EQ(rights(open), (Rights{{{ACL_USER_OBJ, kNobody}, 6},
                                  {{ACL_USER, 4321}, 6},
                                  {{ACL_GROUP_OBJ, kNobody}, 6},
                                  {{ACL_GROUP, 4322}, 4},
                                  {{ACL_MASK, kNobody}, 6},
                                  {{ACL_OTHER, kNobody}, 6}}));
}

const ProcessStep kReserve("reserve", [](const StepArguments& arguments) {
  const auto draft = CopyDraft::reserve(arguments[0]);
  File content = File::open(draft.value().path(), FileAccess::kWrite);
  content.write("part");
  std::raise(SIGKILL);
});

TEST(CopyDraft, ACopyTakesThePlaceOfOneThatWasKilled) {
  const TempFolder folder;
  const std::string source = folder.write("source", "content");
  // The draft of a long name cannot hold all of it.
  for (const std::string& name : {std::string("a.jpg"), std::string(250, 'x') + ".jpg"}) {
    const std::string target = folder / name;
    kReserve.run({target});
    EXPECT_EQ(listFolder(folder.path())->size(), 3u);
    auto draft = CopyDraft::reserve(target);
    ASSERT_TRUE(draft && *draft);
    // Its owner lives.
    EXPECT_FALSE(CopyDraft::reserve(target));
    EXPECT_EQ(errno, EEXIST);
    ASSERT_TRUE(copyFile(source, target, Existing::kReplace, std::move(*draft)));
    EXPECT_EQ(folder.read(name), "content");
    EXPECT_FALSE(CopyDraft::reserve(target));
    EXPECT_EQ(listFolder(folder.path())->size(), 2u);
    removeFile(target);
  }
  // An empty file that is nobody's leftover.
  EXPECT_FALSE(CopyDraft::reserve(folder.write("empty", "")));

  // Both would else write into one file.
  const CopyDraft other(folder / "new.jpg");
  EXPECT_FALSE(CopyDraft::reserve(folder / "new.jpg"));
  EXPECT_EQ(errno, EBUSY);
}

TEST(File, TellsWhetherItIsBeingWritten) {
  const TempFolder folder;
  const std::string path = folder.write("a", "content");
  EXPECT_FALSE(isOpenForWriting(path));
  const File reader = File::open(path, FileAccess::kRead);
  EXPECT_FALSE(isOpenForWriting(path));
  const File writer = File::open(path, FileAccess::kWrite);
  EXPECT_TRUE(isOpenForWriting(path));
}

/// Next month's poster has another title only, while the parts of a film that differ move the rest.
TEST(File, ALargePictureIsMarkedByAllThatItHolds) {
  constexpr int kSize = 100'000'000;
  const TempFolder folder;
  for (const auto& [name, isTold] : {std::pair("poster.TIF", true), {"film.mp4", false}}) {
    const std::string path = folder.write(name, "");
    std::filesystem::resize_file(path, kSize);
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(kSize / 2);
    file << "what is in the middle" << std::flush;
    const std::string mark = platform::contentsOnDisk(path);
    file.seekp(kSize / 10);
    file << "title" << std::flush;
    EXPECT_NE(mark, "");
    EXPECT_EQ(platform::contentsOnDisk(path) != mark, isTold) << name;
  }
}

TEST(FileSystem, AHeldFileSurvivesEverything) {
  const TempFolder folder;
  const std::string held = folder.write("sub/held", "catalog");
  const std::string other = folder.write("other", "x");
  File holder = File::open(held, FileAccess::kReadWrite);
  ASSERT_TRUE(holder.tryLock(FileLock::kExclusive));

  EXPECT_FALSE(replaceFile(held, "x"));
  EXPECT_FALSE(copyFile(other, held, Existing::kReplace));
  EXPECT_FALSE(movePath(other, held, Existing::kReplace));
  EXPECT_FALSE(File::open(held, FileAccess::kWrite, FileCreation::kCreateOrTruncate));
  EXPECT_FALSE(removeTree(folder / "sub"));
  EXPECT_EQ(errno, EBUSY);
  EXPECT_EQ(folder.read("sub/held"), "catalog");
}

TEST(FileSystem, CopiesAndMovesRespectWhatIsThere) {
  const TempFolder folder;
  const std::string source = folder.write("a", "content");
  setFileTimes(source, Timestamp{1000, 0}, std::nullopt);
  EXPECT_FALSE(copyFile(source, folder.write("b", "kept"), Existing::kKeep));
  EXPECT_FALSE(movePath(source, folder / "b", Existing::kKeep));
  EXPECT_FALSE(copyFile(source, source, Existing::kReplace));
  EXPECT_EQ(folder.read("b"), "kept");
  ASSERT_TRUE(copyFile(source, folder / "b", Existing::kReplace));
  EXPECT_EQ(fileStatus(folder / "b")->modified.seconds, 1000);
  EXPECT_EQ(folder.read("b"), "content");
}

TEST(FileSystem, MovesFoldersAcrossVolumes) {
  const TempFolder folder;
  const TemporaryFolder memory("test", "/dev/shm");
  if (!memory) GTEST_SKIP() << "There is no second volume.";
  folder.write("tree/sub/a", "content");
  std::filesystem::create_symlink("sub/a", folder / "tree/link");
  ASSERT_TRUE(movePath(folder / "tree", memory.path() + "/moved", Existing::kKeep));
  EXPECT_EQ(readFile(memory.path() + "/moved/link"), "content");
  EXPECT_EQ(listFolder(memory.path()), Names{"moved"});
  EXPECT_FALSE(exists(folder / "tree"));
}

TEST(FileSystem, LinksAndPipesAreNoTraps) {
  const TempFolder folder;
  folder.write("kept/a", "");
  createFolder(folder / "doomed");
  std::filesystem::create_symlink("../kept", folder / "doomed/link");
  mkfifo((folder / "doomed/pipe").c_str(), S_IRWXU);
  EXPECT_FALSE(readFile(folder / "doomed/pipe"));
  EXPECT_TRUE(removeTree(folder / "doomed/"));
  EXPECT_TRUE(exists(folder / "kept/a"));
}

const ProcessStep kWriteSettings("writeSettings", [](const StepArguments& arguments) {
  SettingsStore store(arguments[0]);
  for (uint32_t i = 0; i < 20; ++i)
    EXPECT_TRUE(store.set("key", arguments[1] + std::to_string(i), Setting::ofInteger(i)));
});

TEST(SettingsStore, ProcessesLoseNoneOfEachOthersChanges) {
  const TempFolder folder;
  SettingsStore store(folder / "settings");
  StepProcess first = kWriteSettings.start({folder / "settings", "a"});
  StepProcess second = kWriteSettings.start({folder / "settings", "b"});
  EXPECT_TRUE(store.set("key", "mine", Setting()));
  EXPECT_TRUE(first.wait() && second.wait());
  EXPECT_EQ(store.values("key")->size(), 41u);
  EXPECT_EQ(fileStatus(folder / "settings")->permissions, 0600u);
}

TEST(SettingsStore, ADamagedFileReadsAsEmptyAndIsSetAside) {
  const TempFolder folder;
  ASSERT_TRUE(SettingsStore(folder / "settings").set("key", "name", Setting::ofInteger(1)));
  const std::string sound = folder.read("settings");
  for (size_t i = 0; i < sound.size(); ++i) {
    std::string flipped = sound;
    flipped[i] ^= 0x40;
    for (const std::string& bytes : {sound.substr(0, i), flipped}) {
      EXPECT_FALSE(SettingsStore(folder.write("settings", bytes)).keyExists("key"));
    }
  }
  const std::string damaged = folder.read("settings");
  SettingsStore store(folder / "settings");
  EXPECT_TRUE(store.createKey("other") && store.keyExists("other"));
  EXPECT_EQ(folder.read("settings.damaged"), damaged);
}

TEST(Process, TellsStatusFromFailureToStart) {
  EXPECT_EQ(runProgram({"sh", "-c", "exit $#", "name", "a b", "; c"}), 2);
  EXPECT_FALSE(runProgram({"no such program"}));
  EXPECT_TRUE(startProgram({"true"}, std::chrono::minutes(1)));
  EXPECT_FALSE(startProgram({"false"}, std::chrono::minutes(1)));

  std::promise<void> failed;
  EXPECT_TRUE(
      startProgram({"sh", "-c", "sleep 0.2; exit 3"}, std::chrono::milliseconds(1), [&] { failed.set_value(); }));
  EXPECT_EQ(failed.get_future().wait_for(std::chrono::minutes(1)), std::future_status::ready);
}

TEST(Process, IsRunForItsOutput) {
  // More than a pipe holds, each way.
  const std::string text(300000, 'x');
  const auto copied = runForOutput({"sh", "-c", "cat; cat /dev/zero | head -c 200000 >&2; exit 3"}, {}, text);
  ASSERT_TRUE(copied);
  EXPECT_EQ(copied->status, 3);
  EXPECT_EQ(copied->output, text);
  EXPECT_EQ(copied->messages.size(), 65536u);
  EXPECT_FALSE(runForOutput({"no such program"}));
  EXPECT_EQ(errno, ENOENT);
}

/// Whether a process that has written its number to the file comes to its end soon.
bool endsSoon(const std::string& numberFile) {
  const std::string stat = "/proc/" + readFile(numberFile).value_or("") + "/stat";
  for (int tries = 0; tries < 2000; ++tries) {
    const std::string state = readFile(stat).value_or(") Z");
    if (state.substr(state.rfind(')')).starts_with(") Z")) return true;
    usleep(10000);
  }
  return false;
}

TEST(Process, IsEndedAtItsLimitsWithAllThatItStarted) {
  using std::chrono::milliseconds;
  const TempFolder folder;
  const std::string child = "sleep 60 & printf $! > " + folder / "child" + ";";
  const std::tuple<std::string, ProgramLimits, int> cases[] = {
      {child + "wait", {.time = milliseconds(300)}, ETIMEDOUT},
      {child + "cat /dev/zero", {.output = 1000}, EFBIG},
      {child + "echo done", {}, 0},
  };
  for (const auto& [script, limits, reason] : cases) {
    errno = 0;
    EXPECT_EQ(runForOutput({"sh", "-c", script}, limits).has_value(), reason == 0);
    EXPECT_EQ(errno, reason);
    EXPECT_TRUE(endsSoon(folder / "child")) << script;
  }
  const auto greedy = runForOutput({"head", "-c", "1", "/dev/zero"}, {.memory = 1 << 20});
  EXPECT_FALSE(greedy && greedy->status == 0);
}

TEST(Process, AnswersLineByLineUntilItEndsOrTakesTooLong) {
  using namespace std::chrono_literals;
  const std::string script =
      "while read line; do case $line in slow) sleep 60;; last) exit;; *) echo \"<$line>\";; esac; done";
  const std::string text(300000, 'x');
  for (const auto& [word, reason] : {std::pair("slow", ETIMEDOUT), std::pair("last", EPIPE)}) {
    HelperProgram helper({"bash", "-c", script}, uint64_t{1} << 30);
    ASSERT_TRUE(helper);
    EXPECT_EQ(helper.ask("a", 10s), "<a>");
    EXPECT_EQ(helper.ask(text, 10s), "<" + text + ">");
    EXPECT_FALSE(helper.ask(word, word == std::string("slow") ? 300ms : 10000ms));
    EXPECT_EQ(errno, reason);
  }
  EXPECT_FALSE(HelperProgram({"no such program"}, uint64_t{1} << 30));
}

const ProcessStep kRunSleeper("runSleeper", [](const StepArguments& arguments) {
  runForOutput({"sh", "-c", "sleep 60 & printf $! > " + arguments[0] + "; wait"}, {.time = std::chrono::minutes(1)});
});

TEST(Process, EndsWithTheOneThatRunsIt) {
  const TempFolder folder;
  StepProcess runner = kRunSleeper.start({folder / "child"});
  for (int tries = 0; tries < 6000 && readFile(folder / "child").value_or("").empty(); ++tries) usleep(10000);
  runner.kill();
  EXPECT_TRUE(endsSoon(folder / "child"));
}

TEST(Accounts, NeedTheirPasswordAndLeaveToLogOn) {
  const TempFolder rules;
  const std::string check = rules.write("check", "#!/bin/sh\n[ \"$PAM_USER:$(/usr/bin/tr -d '\\0')\" = ann:secret ]\n");
  setPermissions(check, S_IRWXU);
  const std::string authentication = "auth required pam_exec.so quiet expose_authtok " + check + "\n";
  rules.write("folionix", authentication + "account required pam_permit.so\n");
  EXPECT_TRUE(verifyAccount("ann", "secret", rules.path().c_str()));
  EXPECT_FALSE(verifyAccount("ann", "wrong", rules.path().c_str()));
  rules.write("folionix", authentication + "account required pam_deny.so\n");
  EXPECT_FALSE(verifyAccount("ann", "secret", rules.path().c_str()));
}

}  // namespace
}  // namespace platform
