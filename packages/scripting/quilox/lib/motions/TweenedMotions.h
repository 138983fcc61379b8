#pragma once
#include "engine/tween/Tweens.h"
#include "scripting/quilox/lib/motions/ConvMotions.h"

// Motions that make a paused tween of the engine at their begin, and put it at their eased time.
namespace Quillfox::Lib {

// Without a tween its steps do nothing.
class IN_TweenedMotion : public IN_TimedComposite {
  RT_OBJECT(IN_TweenedMotion)
 protected:
  IN_TweenedMotion() = default;
  // Makes the tween of a new run, or none. `last` is that of the run before.
  virtual rt::Ref<rt::Tween> MakeTween(rt::Ref<rt::Tween> last) = 0;

  void InitValues() final;
  void DoGoto(float normalizedTime) override;
  void OnDispose() override { SetTween(nullptr); }

 private:
  void SetTween(rt::Ref<rt::Tween> tween);
  rt::Ref<rt::Tween> _tween;
};

// Types `outText` over the text that the component shows. Unless `updateInitValueEverytime` is set, a further run on
// the same component first brings back the text that it had before.
class IN_MotionTxtMeshText : public IN_TweenedMotion {
  RT_OBJECT(IN_MotionTxtMeshText)
  rt::Ref<ComponentRef> currentTxtMesh;
  rt::Ref<StringRef> outText = VRef::Basic::String("");

 private:
  rt::Ref<rt::Tween> MakeTween(rt::Ref<rt::Tween> last) override;
};

// Puts a property of a transform at the first waypoint, and leads it through the others at an even speed.
class IN_MotionTransformPathBase : public IN_TweenedMotion {
  RT_OBJECT(IN_MotionTransformPathBase)
  rt::Ref<TransformRef> transform;
  rt::Space space = rt::Space::World;
  // The waypoints are that property of the children of `pathsNodePre`; otherwise they are `pathsNodesList`.
  bool useTransform = true;
  rt::Ref<TransformRef> pathsNodePre;
  rt::Ref<Vector3ListRef> pathsNodesList;
  rt::PathType pathType = rt::PathType::Linear;

 protected:
  struct Property {
    rt::Vector3 (*GetTransformValue)(const rt::Transform& transform, rt::Space space);
    void (*SetTransformValue)(rt::Transform& transform, rt::Space space, rt::Vector3 value);
  };
  virtual Property GetProperty() const = 0;

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  rt::Ref<rt::Tween> MakeTween(rt::Ref<rt::Tween> last) override;

 private:
  std::vector<rt::Vector3> ReadWaypoints() const;
};

class IN_MotionTransformMovePath : public IN_MotionTransformPathBase {
  RT_OBJECT(IN_MotionTransformMovePath)
 private:
  Property GetProperty() const override;
};

// Its waypoints are Euler angles.
class IN_MotionTransformRotatePath : public IN_MotionTransformPathBase {
  RT_OBJECT(IN_MotionTransformRotatePath)
 private:
  Property GetProperty() const override;
};

// Moves the local scale, whatever the space.
class IN_MotionTransformScalePath : public IN_MotionTransformPathBase {
  RT_OBJECT(IN_MotionTransformScalePath)
 private:
  Property GetProperty() const override;
};

}  // namespace Quillfox::Lib
