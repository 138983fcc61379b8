#include "foundation/ksjson/KSJsonHandlers.h"

#include "engine/core/Describe.h"

namespace Kestrum::Brio {

RT_CLASS(IKSJsonValueConverter);
RT_CLASS(IKSJsonDeserializeHandler);
RT_CLASS(IKSJsonSerializerHandler);

}  // namespace Kestrum::Brio
