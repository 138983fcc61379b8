#include "foundation/ks-brio/Destroyable.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Brio::Destroyable, RT_BASES(Kestrum::Brio::IDestroyable));
RT_CLASS(Kestrum::Brio::SimpleDestroyable, RT_BASES(Kestrum::Brio::Destroyable));
