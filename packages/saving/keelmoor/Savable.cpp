#include "saving/keelmoor/Savable.h"

#include "engine/core/Describe.h"

RT_CLASS(Keelmoor::IKmPropertyChanged);
RT_CLASS(Keelmoor::ISavable, RT_BASES(Keelmoor::IKmPropertyChanged));
RT_CLASS(Keelmoor::ISaveWithOrder);
RT_CLASS(Keelmoor::ISerializeRoot);
