/*
 * Registers the save-tree interfaces and the default root with the engine's type system, naming
 * the bases of those that derive from another, and defines the tags for the descriptions of
 * savable types.
 */
#include "saving/keelmoor/Savable.h"

#include "engine/core/Describe.h"
#include "saving/keelmoor/SerializeRoot.h"

namespace Keelmoor {

RT_CLASS(IKmPropertyChanged);
RT_CLASS(ISavable, RT_BASES(IKmPropertyChanged));
RT_CLASS(ISaveWithOrder);
RT_CLASS(ISerializeRoot);
RT_CLASS(DefaultImpl::SerializeRoot, RT_BASES(ISerializeRoot));

const rt::Tag SavableAttribute{"Savable"};
const rt::Tag SerializeWithOrder{"SerializeWithOrder"};
const rt::Tag IsRootObject{"IsRootObject"};
const rt::Tag SaveSeparatelyAttribute{"SaveSeparately"};
const rt::Tag PropertyNameAttribute{"PropertyName"};
const rt::Tag IgnoreAttribute{"Ignore"};

}  // namespace Keelmoor
