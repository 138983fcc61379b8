#include "play/water/WaterPool.h"

#include "engine/scene/content/Copy.h"

namespace Kestrum::Nimbo::Water2D {

void WaterPool::Destroy() {
  Clear();
  rt::Destroy(_tempParent);
}

rt::Ref<Water> WaterPool::CreatorFun() {
  rt::Ref<Water> water = rt::Copy(_pfb)->GetOrAddComponent<Water>();
  water->Inital();
  return water;
}

}  // namespace Kestrum::Nimbo::Water2D
