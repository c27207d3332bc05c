/*
 * Registers CTextReader as a filter component, under its class id and its program id.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/text/text_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CTextReader>(CLSID_TextReader, "Orvid.Filter.PlainText.1", "Orvid Plain Text Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
