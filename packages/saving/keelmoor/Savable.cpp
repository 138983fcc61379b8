#include "saving/keelmoor/Savable.h"

#include "engine/core/Describe.h"
#include "saving/keelmoor/SerializeRoot.h"

RT_CLASS(Keelmoor::IKmPropertyChanged);
RT_CLASS(Keelmoor::ISavable, RT_BASES(Keelmoor::IKmPropertyChanged));
RT_CLASS(Keelmoor::ISaveWithOrder);
RT_CLASS(Keelmoor::ISerializeRoot);
RT_CLASS(Keelmoor::DefaultImpl::SerializeRoot, RT_BASES(Keelmoor::ISerializeRoot));

namespace Keelmoor {

const rt::Tag SavableAttribute{"Savable"};
const rt::Tag SerializeWithOrder{"SerializeWithOrder"};
const rt::Tag IsRootObject{"IsRootObject"};
const rt::Tag SaveSeparatelyAttribute{"SaveSeparately"};
const rt::Tag PropertyNameAttribute{"PropertyName"};
const rt::Tag IgnoreAttribute{"Ignore"};

}  // namespace Keelmoor
