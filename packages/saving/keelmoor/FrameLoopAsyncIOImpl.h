#pragma once
#include "engine/scene/SceneObject.h"
#include "saving/keelmoor/AsyncIO.h"

namespace Keelmoor::FrameLoop {

// A save queue that a scene object drives in every frame, and drains when the app pauses or quits, or the object ends.
class FrameLoopAsyncIOImpl : public AsyncIO {
  RT_LOCAL_OBJECT(FrameLoopAsyncIOImpl, AsyncIO)
  // Queues without a parent share one object that outlasts scene loads.
  explicit FrameLoopAsyncIOImpl(rt::Ref<rt::SceneObject> parent = nullptr);
  rt::Ref<rt::SceneObject> GetParentObject() const { return _parentObject.Lock(); }
  void Dispose() override;

 private:
  friend class FrameLoopAsyncIOScript;
  rt::WeakRef<rt::SceneObject> _parentObject;
};

}  // namespace Keelmoor::FrameLoop
