#pragma once
#include <span>

#include "engine/core/OrderedMap.h"
#include "engine/scene/SceneObject.h"
#include "scene-tools/simple-animation/SimpleAnimationData.h"

namespace Kestrum::Nimbo::SimpleAnim {

// Knows one property of scene objects: how its value texts are read, and how its values are set. It has no state.
// Texts with a wrong number of parts, and values of a wrong kind or that are not finite, throw ArgumentException.
class ISimpleAnimationProperty {
 public:
  using Target = const rt::Ref<rt::SceneObject>&;
  virtual ~ISimpleAnimationProperty() = default;

  // Joins what ReadFrom gave into a value text.
  virtual std::string GetRawValue(std::span<const rt::Box> values) const = 0;
  virtual std::vector<std::string> ExtractRawValues(const std::string& rawValue) const = 0;
  virtual rt::Box GetValue(const std::string& rawValue, const Variables& vars) const = 0;
  virtual SimpleAnimationPropValType GetValueType() const = 0;
  // Set a value, or the blend of two; with `lockedProp`, relative to that.
  virtual void ApplyTo(Target object, const rt::Box& val) const = 0;
  virtual void ApplyTo(Target object, const rt::Box& val0, const rt::Box& val1, float t) const = 0;
  virtual void ApplyTo(Target object, const rt::Box& lockedProp, const rt::Box& val) const = 0;
  virtual void ApplyTo(Target object, const rt::Box& lockedProp, const rt::Box& val0, const rt::Box& val1,
                       float t) const = 0;
  // Returns the present value, one float for each part.
  virtual std::vector<rt::Box> ReadFrom(Target object) const = 0;
};

// What the properties of floats and of vectors share.
template <class T>
class SimpleAnimationPropertyOf : public ISimpleAnimationProperty {
 public:
  std::string GetRawValue(std::span<const rt::Box> values) const override;
  std::vector<std::string> ExtractRawValues(const std::string& rawValue) const override;
  rt::Box GetValue(const std::string& rawValue, const Variables& vars) const override;
  SimpleAnimationPropValType GetValueType() const override;
  void ApplyTo(Target object, const rt::Box& val) const override;
  void ApplyTo(Target object, const rt::Box& val0, const rt::Box& val1, float t) const override;
  void ApplyTo(Target object, const rt::Box& lockedProp, const rt::Box& val) const override;
  void ApplyTo(Target object, const rt::Box& lockedProp, const rt::Box& val0, const rt::Box& val1,
               float t) const override;
  static std::vector<rt::Box> GetRawObjects(T value);

 protected:
  virtual void Set(Target object, T value) const = 0;
  // Sets the sum, unless a property knows better.
  virtual void SetRelative(Target object, T base, T value) const;
};
using SimpleAnimationPropertyFloat = SimpleAnimationPropertyOf<float>;
using SimpleAnimationPropertyVector3 = SimpleAnimationPropertyOf<rt::Vector3>;

// A component that takes the transparency of its object, in place of the graphic or the renderer there.
class ISimpleAnimiationAlphaAdaptor : public rt::Interface {
 public:
  RT_INTERFACE(ISimpleAnimiationAlphaAdaptor)
  virtual float GetAlpha() = 0;
  virtual void SetAlpha(float alpha) = 0;
};

class SimpleAnimationPropertyMapping {
 public:
  // The properties last as long as the process.
  static const rt::OrderedMap<SimpleAnimationProps, const ISimpleAnimationProperty*>& GetMappings();
};

// For the main thread.
class SimpleAnimationPropertyUtil {
 public:
  // An expression that fails, or has no finite result, is logged and gives 0. A variable that is there twice throws
  // ArgumentException; events may repeat.
  static float Evaluate(std::string_view exp, const Variables& vars = {});
  // Tells whether there is a digit anywhere in the text.
  static bool IsNumber(std::string_view val);
  static bool TryGetVal(std::string_view key, const Variables& vars, float& val);
};

}  // namespace Kestrum::Nimbo::SimpleAnim
