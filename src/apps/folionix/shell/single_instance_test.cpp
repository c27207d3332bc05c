#include "apps/folionix/shell/single_instance.h"

#include <gtest/gtest.h>

#include "apps/folionix/shell/command_line.h"
#include "platform/system/file_system.h"

namespace shell {
namespace {

using Paths = std::vector<std::string>;

TEST(SingleInstance, LaterStartsHandOverTheirPathsUntilTheFirstEnds) {
  SingleInstance first;
  ASSERT_FALSE(first.handOver({"/own.kcf"}));
  std::vector<Paths> received;
  SingleInstance::Reply unanswered;
  const auto respond = [&](const std::string& plugInClass, const std::string& command, SingleInstance::Reply reply) {
    if (command == "wait") {
      unanswered = std::move(reply);
    } else {
      reply(command.empty() ? std::nullopt : std::optional(plugInClass + '\n' + command));
    }
  };
  first.listen([&](Paths paths) { received.push_back(std::move(paths)); }, respond);

  const Paths awkward{"/a \"b\"\n\xff.kcf", '/' + std::string(300'000, 'x')};
  EXPECT_TRUE(SingleInstance().handOver(awkward));
  EXPECT_TRUE(SingleInstance().handOver({}));
  EXPECT_EQ(SingleInstance::call("a.B", "c d"), "a.B\nc d");
  EXPECT_FALSE(SingleInstance::call("a.B", ""));
  std::jthread caller([] { EXPECT_FALSE(SingleInstance::call("a.B", "wait")); });
  while (!unanswered) std::this_thread::yield();
  first.stopListening();
  EXPECT_FALSE(SingleInstance::call("a.B", "c d"));
  EXPECT_EQ(received, (std::vector{awkward, Paths()}));
  EXPECT_FALSE(SingleInstance().handOver({"/next.kcf"}));
}

TEST(CommandLine, GivesAbsolutePathsAndSkipsTheDebugSwitch) {
  const char* arguments[] = {"-debug", "a b.kcf", "", "/x/../y"};
  EXPECT_EQ(pathsOfArguments(arguments), (Paths{platform::joinPath(*platform::currentFolder(), "a b.kcf"), "/y"}));
}

}  // namespace
}  // namespace shell
