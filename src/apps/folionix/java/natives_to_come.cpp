// The classes of windows whose natives are still to come. Whoever writes those of a class removes it here.
#include "java/api.h"

namespace {

template <class Class>
CJNIClassRegistration withoutNatives() {
  return {Class::kClass, {}, Class::kCalledMembers};
}

}  // namespace

// Menus
CJNIClassRegistration java::MenuBar::registration = withoutNatives<java::MenuBar>();
CJNIClassRegistration java::Menu::registration = withoutNatives<java::Menu>();
CJNIClassRegistration java::MenuItem::registration = withoutNatives<java::MenuItem>();

// The tool bar
CJNIClassRegistration java::Toolbar::registration = withoutNatives<java::Toolbar>();
CJNIClassRegistration java::ToolbarButton::registration = withoutNatives<java::ToolbarButton>();

// Collection windows
CJNIClassRegistration java::RecordCollections::registration = withoutNatives<java::RecordCollections>();
CJNIClassRegistration java::RecordCollection::registration = withoutNatives<java::RecordCollection>();
CJNIClassRegistration java::CategoryCollection::registration = withoutNatives<java::CategoryCollection>();
