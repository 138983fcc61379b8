/*
 * Registers the options class and its ten fields with the engine's type description; a new field
 * needs its RT_FIELD here too.
 */
#include "foundation/ksjson/KSJsonOptions.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Brio::KSJsonOptions, RT_FIELD(datetimeFormat), RT_FIELD(customDatetimeFromatString),
         RT_FIELD(disableUnicodeString), RT_FIELD(ignoredNames), RT_FIELD(formatJson), RT_FIELD(formatJsonIndentSize),
         RT_FIELD(dontSerializeDefaultValues), RT_FIELD(ignoreCase), RT_FIELD(fastMode),
         RT_FIELD(forceSetDefaultValue));
