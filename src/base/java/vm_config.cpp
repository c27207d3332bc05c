#include "base/java/vm_config.h"

#include "base/config/config_file.h"
#include "base/file/path.h"
#include "base/language/language.h"
#include "base/product/product_info.h"
#include "base/system/system_paths.h"
#include "platform/system/file_system.h"

namespace {

std::vector<CInterfacePtr<IDOMElement>> configElements(IDOMNode* parent, const char16_t* name = nullptr) {
  std::vector<CInterfacePtr<IDOMElement>> found;
  for (auto& element : xml::childElements(parent)) {
    const bool isOurs = xml::namespaceOf(element) == config::kServer.namespaceURI;
    if (isOurs && (!name || xml::nameOf(element) == name)) found.push_back(std::move(element));
  }
  return found;
}

std::string textOf(IDOMNode* element) { return xml::textOf(element).toUtf8(); }

int32_t versionOf(const std::string& text, int32_t otherwise) {
  if (text == "1.1") return 0x00010001;
  if (text == "1.2" || text == "1.3") return 0x00010002;
  if (text == "1.4") return 0x00010004;
  if (text == "1.5" || text == "5.0") return 0x00010005;
  return otherwise;
}

void replaceVariables(std::string& text) {
  CXString language = u"en";
  uiuLanguageIDToString(uiuGetModuleDefaultLanguage(), &language);
  const std::pair<std::string_view, std::string> variables[] = {
      {"${APPLICATION_HOME}", getAppFolderPath().toUtf8()},
      {"${APPDATA_HOME}", ospGetAppDataDir().toUtf8()},
      {"${LOGS_HOME}", ospGetLogsDir().toUtf8()},
      {"${APPLICATION_LANGUAGE}", language.toUtf8()},
      {"${DEBUGGING_MODE}", "Release"},
  };
  for (const auto& [name, value] : variables) {
    for (size_t at = text.find(name); at != std::string::npos; at = text.find(name, at + value.size())) {
      text.replace(at, name.size(), value);
    }
  }
}

}  // namespace

std::optional<JavaVMConfig> JavaVMConfig::read() {
  const char16_t* const file = productInfo().isAnyServer() ? u"JVMServerConfig.xml" : u"JVMConfig.xml";
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMElement> root;
  if (!xmlReadConfigFile(file, ConfigFolder::kUser, document.out()) || !xmlGetFirstElement(document, root.out())) {
    return std::nullopt;
  }
  JavaVMConfig config;
  std::string classPath;
  for (const auto& element : configElements(root)) {
    const CXString name = xml::nameOf(element);
    if (name == u"Classpath") {
      for (const auto& path : configElements(element, u"Path")) {
        classPath += (classPath.empty() ? "" : ":") + textOf(path);
      }
    } else if (name == u"Args") {
      for (const auto& argument : configElements(element, u"Arg")) config.arguments.push_back(textOf(argument));
    } else if (name == u"IgnoreUnrecognizedArgs") {
      config.ignoreUnrecognized = textOf(element) == "true";
    } else if (name == u"Version") {
      config.version = versionOf(textOf(element), config.version);
    } else if (name == u"JVMPath") {
      config.path = textOf(element);
    } else if (name == u"Class") {
      config.startClass = textOf(element);
    } else if (name == u"StartMethod") {
      config.startMethod = textOf(element);
    } else if (name == u"StopMethod") {
      config.stopMethod = textOf(element);
    }
  }
  config.arguments.push_back("-Djava.class.path=" + classPath);
  for (std::string& argument : config.arguments) replaceVariables(argument);
  platform::createFolders(ospGetLogsDir().toUtf8());  // Without it the VM writes its reports elsewhere.
  return config;
}

std::string JavaVMConfig::libraryPath() const {
  return platform::isFolder(path) ? platform::joinPath(path, "lib/server/libjvm.so") : path;
}
