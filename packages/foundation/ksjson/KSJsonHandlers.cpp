#include "foundation/ksjson/KSJsonHandlers.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Brio::IKSJsonValueConverter);
RT_CLASS(Kestrum::Brio::IKSJsonDeserializeHandler);
RT_CLASS(Kestrum::Brio::IKSJsonSerializerHandler);
