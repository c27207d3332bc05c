// catalog-driver: works on a catalog without a display, for the end-to-end tests and the benchmarks.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <sstream>
#include <vector>

#include "base/error/error.h"
#include "base/error/error_state.h"
#include "base/product/product_codes.h"
#include "base/product/product_info.h"
#include "base/runtime/runtime.h"
#include "base/text/cxstring.h"
#include "base/thread/main_thread.h"
#include "interfaces/errors/error_info.h"
#include "model/session/pictara.h"
#include "tests/driver/commands.h"

namespace {

// One row of the command table. The numbers of arguments count neither the command's name nor the
// catalog, and both limits are included.
struct Command {
  std::string_view name;
  const char* usage;
  size_t fewestArguments;
  size_t mostArguments;
  bool (*run)(const std::string& catalog, driver::Arguments arguments);
};

// Usage lines are printed in this order. The limits are what lets the commands read their first
// arguments without checking, so they must not be loosened without a look at the command.
constexpr Command kCommands[] = {
    {"add", "[--set NAME] PATH...", 1, SIZE_MAX, driver::add},
    {"list", "[WORD...]", 0, SIZE_MAX, driver::list},
    {"sort", "FIELD [CATALOG...]", 1, SIZE_MAX, driver::sort},
    {"watch", "", 0, 0, driver::watch},
    {"thumbnail", "NAME OUT.png", 2, 2, driver::thumbnail},
    {"fields", "NAME", 1, 1, driver::fields},
    {"convert", "FOLDER PARAMETERS [NAME...]", 2, SIZE_MAX, driver::convert},
    {"export", "FILE", 1, 1, driver::exportRecords},
    {"import", "FILE", 1, 1, driver::importRecords},
    {"check", "", 0, 0, driver::check},
    {"copy", "FOLDER", 1, 1, driver::copy},
    {"move", "FOLDER", 1, 1, driver::move},
    {"locate", "FORMER-FILE FILE", 2, 2, driver::locate},
    {"delete", "RECORD...", 1, SIZE_MAX, driver::deleteWithAssets},
    {"collect", "FOLDER PATH...", 2, SIZE_MAX, driver::collect},
    {"files", "[FIELD...]", 0, SIZE_MAX, driver::files},
    {"pack", "FOLDER PARAMETERS", 2, 2, driver::pack},
    {"deck", "FOLDER PARAMETERS", 2, 2, driver::deck},
    {"rename", "SUFFIX", 1, 1, driver::rename},
    {"enter", "[--set NAME] RECORD FIELD VALUE", 3, 5, driver::enter},
    {"compact", "", 0, 0, driver::compact},
    {"backup", "FILE", 1, 1, driver::backUp},
    {"duplicate", "NEW", 1, 1, driver::duplicate},
    {"forget", "RECORD...", 1, SIZE_MAX, driver::forget},
    {"recover", "", 0, 0, driver::recover},
    {"repair", "", 0, 0, driver::repair},
    {"upgrade", "NEW", 1, 1, driver::upgrade},
};

constexpr std::string_view kFromInput = "-";

bool printUsage() {
  for (const Command& command : kCommands) {
    // The names are views of whole literals, so data() ends in a zero as printf needs.
    std::fprintf(stderr, "usage: catalog-driver %s CATALOG %s\n", command.name.data(), command.usage);
  }
  std::fprintf(stderr, "usage: catalog-driver - < COMMANDS    one a line, with tabs between the words\n");
  return false;
}

// Takes the error, so it is not pending afterwards. Without a text nothing is printed, as when a
// command has already complained by itself.
void printPendingError() {
  CInterfacePtr<IOrvidErrorInfo> error;
  CXString text;
  if (SUCCEEDED(takePendingErrorInfo(error.out()))) error->getFullText(&text);
  if (!text.isEmpty()) driver::complain(text.toUtf8());
}

const Command* commandIn(driver::Arguments words) {
  // The test for two words has to come first: the subtractions below are unsigned and would wrap
  // round. "sort", a catalog and a field make 3 - 2 = 1 argument, which is just enough.
  const auto* command = words.size() < 2 ? std::end(kCommands) : std::ranges::find(kCommands, words[0], &Command::name);
  const bool fits = command != std::end(kCommands) && words.size() - 2 >= command->fewestArguments &&
                    words.size() - 2 <= command->mostArguments;
  return fits ? command : nullptr;
}

bool run(driver::Arguments words) {
  const Command* const command = commandIn(words);
  if (!command) return printUsage();
  const bool succeeded = command->run(words[1], words.subspan(2));
  if (!succeeded) printPendingError();
  // Drops what is still pending, so that one command's error does not turn up with the next one
  // from standard input.
  uerIgnoreError();
  // The flush stands first, so it takes place after a failure too. Output that can't be written
  // makes the command fail.
  return std::fflush(stdout) == 0 && succeeded;
}

/// Ends what each command has printed with a line "done" or "failed".
bool runFromInput() {
  for (std::string line; std::getline(std::cin, line);) {
    std::vector<std::string> words;
    std::istringstream text(line);
    // Tabs alone separate the words, so paths and names may contain spaces.
    for (std::string word; std::getline(text, word, '\t');) words.push_back(word);
    // A failed command does not end the loop, and the next line is read as usual. Only standard
    // output that can't be flushed stops it.
    std::puts(run(words) ? "done" : "failed");
    if (std::fflush(stdout) != 0) return false;
    // Gives actions meant for the main thread their turn between two commands.
    runMainThreadActions();
  }
  return true;
}

}  // namespace

bool driver::complain(const std::string& text) {
  std::fprintf(stderr, "catalog-driver: %s\n", text.c_str());
  return false;
}

int main(int argc, char** argv) {
  const std::vector<std::string> words(argv + 1, argv + argc);
  const bool fromInput = words.size() == 1 && words[0] == kFromInput;
  // Wrong usage is found before the runtime and the session are started.
  if (!fromInput && !commandIn(words)) {
    printUsage();
    return EXIT_FAILURE;
  }

  ProductInfo product;
  product.setName("Folionix");
  product.productCode = kClientProductCode;
  // The product's details are set before the runtime is constructed.
  updSetInfo(product);
  const Runtime runtime;
  const ErrorKeeper keepErrors;
  // There is no session while the user's settings can't be read.
  const bool started = runtime.started() && CPictara::initModule() && CPictara::peekLocalPictaraSession();
  if (!started) printPendingError();
  const bool succeeded = started && (fromInput ? runFromInput() : run(words));
  // Called even when the start has failed. The runtime, a local of this function, is still alive
  // here and ends after it.
  CPictara::exitModule();
  return succeeded ? EXIT_SUCCESS : EXIT_FAILURE;
}
