/*
 * Reads and writes the animated properties of a scene object, and turns value texts into boxed
 * values. A text is split by ExtractRawValues, each part goes through Evaluate with the variables,
 * and the result comes back to ApplyTo as a Box. ApplyTo unboxes, blends and checks it, then calls
 * the Set or SetRelative of the concrete property. GetMappings hands out one shared instance for
 * each property.
 */
#include "scene-tools/simple-animation/SimpleAnimationProperty.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/render/Renderer.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/Graphic.h"
#include "scene-tools/ks-math/MathematicalExpression.h"

namespace Kestrum::Nimbo::SimpleAnim {

RT_CLASS(ISimpleAnimiationAlphaAdaptor, RT_METHOD(GetAlpha), RT_METHOD(SetAlpha));

namespace {

using rt::Box, rt::Vector3;

template <class T>
constexpr bool kIsScalar = std::is_same_v<T, float>;

template <class T>
T Unbox(const Box& val) {
  if (const T* value = val.TryGet<T>()) return *value;
  throw rt::ArgumentException("The value is of another kind than its property.", "val");
}

template <class T>
T Blend(const Box& a, const Box& b, float t) {
  // Unclamped, so that an easing may overshoot: from 0 to 1 at t = 1.5 gives 1.5.
  return rt::LerpUnclamped(Unbox<T>(a), Unbox<T>(b), t);
}

float RequireFinite(float value) {
  if (!std::isfinite(value)) throw rt::ArgumentException("An animated value is not finite.", "val");
  return value;
}

Vector3 RequireFinite(Vector3 value) {
  return {RequireFinite(value.x), RequireFinite(value.y), RequireFinite(value.z)};
}

// The getter and setter are template arguments, so one class serves position, rotation and scale;
// a subclass replaces only SetRelative.
template <auto Getter, auto Setter>
class TransformProperty : public SimpleAnimationPropertyVector3 {
  std::vector<Box> ReadFrom(Target object) const override { return GetRawObjects((*object->GetTransform().*Getter)()); }
  void Set(Target object, Vector3 value) const override { (*object->GetTransform().*Setter)(value); }
};

using SimpleAnimationPropertyPosition =
    TransformProperty<&rt::Transform::GetLocalPosition, &rt::Transform::SetLocalPosition>;
using SimpleAnimationPropertyScale = TransformProperty<&rt::Transform::GetLocalScale, &rt::Transform::SetLocalScale>;

// Differs from Scale only when there is a base: the value then multiplies it instead of being
// added. A base of 2 and a value of 0.5 give 1, where Scale would give 2.5.
class SimpleAnimationPropertySize : public SimpleAnimationPropertyScale {
  void SetRelative(Target object, Vector3 base, Vector3 value) const override {
    object->GetTransform()->SetLocalScale(base * value);
  }
};

class SimpleAnimationPropertyRotation
    : public TransformProperty<&rt::Transform::GetLocalEulerAngles, &rt::Transform::SetLocalEulerAngles> {
  void SetRelative(Target object, Vector3 base, Vector3 value) const override {
    // The base is set first and then turned by the value, because adding Euler angles axis by axis
    // is not the same as one turn after another.
    object->GetTransform()->SetLocalEulerAngles(base);
    object->GetTransform()->Rotate(value);
  }
};

class SimpleAnimationPropertyAlpha : public SimpleAnimationPropertyFloat {
  static rt::Ref<rt::Material> FindMaterial(Target object) {
    const auto renderer = object->GetComponent<rt::Renderer>();
    return renderer ? renderer->GetMaterial() : nullptr;
  }
  static void Tint(auto& coloured, float alpha) {
    rt::Color color = coloured.GetColor();
    color.a = alpha;
    coloured.SetColor(color);
  }

  // The first target that fits takes the value and the others stay untouched. Read must ask in the
  // same order, or it would return the alpha of something that Set does not change.
  void Set(Target object, float alpha) const override {
    if (const auto adaptor = object->GetComponent<ISimpleAnimiationAlphaAdaptor>()) return adaptor->SetAlpha(alpha);
    if (const auto graphic = object->GetComponent<rt::Graphic>()) return Tint(*graphic, alpha);
    const auto material = FindMaterial(object);
    // A material with neither of the two properties is passed over, so a canvas group on the same
    // object still gets its turn.
    if (material && material->HasProperty("_Color")) return Tint(*material, alpha);
    if (material && material->HasProperty("_Alpha")) return material->SetFloat("_Alpha", alpha);
    if (const auto group = object->GetComponent<rt::CanvasGroup>()) return void(group->alpha = alpha);
    rt::LogWarning("找不到可设置Alpha的组件！");
  }

  std::vector<Box> ReadFrom(Target object) const override { return GetRawObjects(Read(object)); }
  static float Read(Target object) {
    if (const auto adaptor = object->GetComponent<ISimpleAnimiationAlphaAdaptor>()) return adaptor->GetAlpha();
    if (const auto graphic = object->GetComponent<rt::Graphic>()) return graphic->GetColor().a;
    const auto material = FindMaterial(object);
    if (material && material->HasProperty("_Color")) return material->GetColor().a;
    if (material && material->HasProperty("_Alpha")) return material->GetFloat("_Alpha");
    if (const auto group = object->GetComponent<rt::CanvasGroup>()) return group->alpha;
    rt::LogError("找不到可读取Alpha的组件！");
    return 0;
  }
};

}  // namespace

template <class T>
std::string SimpleAnimationPropertyOf<T>::GetRawValue(std::span<const Box> values) const {
  if (values.size() != (kIsScalar<T> ? 1 : 3)) throw rt::ArgumentOutOfRangeException("values");
  // A plain if is enough here, since both branches compile for either type; GetRawObjects needs if
  // constexpr because a float has no x.
  if (kIsScalar<T>) return values[0].ToString();
  for (const Box& value : values) {
    if (!value.Is<float>() && !value.Is<std::string>())
      throw rt::ArgumentException("The parts of a vector are floats or texts.", "values");
  }
  return values[0].ToString() + "|" + values[1].ToString() + "|" + values[2].ToString();
}

template <class T>
std::vector<std::string> SimpleAnimationPropertyOf<T>::ExtractRawValues(const std::string& rawValue) const {
  // An empty scalar text reads as "0", but an empty vector text gives three empty parts, not
  // zeros.
  if (kIsScalar<T>) return {rawValue.empty() ? "0" : rawValue};
  if (rawValue.empty()) return std::vector<std::string>(3);
  if (std::ranges::count(rawValue, '|') != 2)
    throw rt::ArgumentOutOfRangeException("rawValue", "\"" + rawValue + "\" has not three parts.");
  // With exactly two bars, find and rfind give both of them. In "0|h * 2|0" they stand at 1 and 7,
  // so the middle part has 7 - 1 - 1 = 5 characters.
  const size_t first = rawValue.find('|'), second = rawValue.rfind('|');
  return {rawValue.substr(0, first), rawValue.substr(first + 1, second - first - 1), rawValue.substr(second + 1)};
}

template <class T>
Box SimpleAnimationPropertyOf<T>::GetValue(const std::string& rawValue, const Variables& vars) const {
  const auto evaluate = [&](const std::string& text) { return SimpleAnimationPropertyUtil::Evaluate(text, vars); };
  if (kIsScalar<T>) return evaluate(rawValue);
  // An empty text is the zero vector without any expression being evaluated.
  if (rawValue.empty()) return Vector3();
  const std::vector<std::string> parts = ExtractRawValues(rawValue);
  // The parts are evaluated one by one, so a part that fails becomes 0 and the others keep their
  // values.
  return Vector3{evaluate(parts[0]), evaluate(parts[1]), evaluate(parts[2])};
}

template <class T>
SimpleAnimationPropValType SimpleAnimationPropertyOf<T>::GetValueType() const {
  return kIsScalar<T> ? SimpleAnimationPropValType::Float : SimpleAnimationPropValType::Vector3;
}

template <class T>
void SimpleAnimationPropertyOf<T>::ApplyTo(Target object, const Box& val) const {
  Set(object, RequireFinite(Unbox<T>(val)));
}

template <class T>
void SimpleAnimationPropertyOf<T>::ApplyTo(Target object, const Box& val0, const Box& val1, float t) const {
  Set(object, RequireFinite(Blend<T>(val0, val1, t)));
}

template <class T>
void SimpleAnimationPropertyOf<T>::ApplyTo(Target object, const Box& lockedProp, const Box& val) const {
  // The base is not checked here; the default SetRelative checks the sum, which covers it.
  SetRelative(object, Unbox<T>(lockedProp), RequireFinite(Unbox<T>(val)));
}

template <class T>
void SimpleAnimationPropertyOf<T>::ApplyTo(Target object, const Box& lockedProp, const Box& val0, const Box& val1,
                                           float t) const {
  SetRelative(object, Unbox<T>(lockedProp), RequireFinite(Blend<T>(val0, val1, t)));
}

template <class T>
void SimpleAnimationPropertyOf<T>::SetRelative(Target object, T base, T value) const {
  // Two finite floats can still add up to infinity, so the sum is checked as well.
  Set(object, RequireFinite(base + value));
}

template <class T>
std::vector<Box> SimpleAnimationPropertyOf<T>::GetRawObjects(T value) {
  if constexpr (kIsScalar<T>)
    return {Box(value)};
  else
    return {Box(value.x), Box(value.y), Box(value.z)};
}

// The template bodies are in this file, so other files can link only against the types
// instantiated here. A further type would also need a look at kIsScalar, which treats all but
// float as three parts.
template class SimpleAnimationPropertyOf<float>;
template class SimpleAnimationPropertyOf<Vector3>;

const rt::OrderedMap<SimpleAnimationProps, const ISimpleAnimationProperty*>&
SimpleAnimationPropertyMapping::GetMappings() {
  // Local statics are built on the first call, so static objects elsewhere may use the map while
  // they start up. The map holds bare pointers to them.
  static SimpleAnimationPropertyPosition position;
  static SimpleAnimationPropertyRotation rotation;
  static SimpleAnimationPropertyScale scale;
  static SimpleAnimationPropertyAlpha alpha;
  static SimpleAnimationPropertySize size;
  static const rt::OrderedMap<SimpleAnimationProps, const ISimpleAnimationProperty*> mappings{
      {SimpleAnimationProps::Position, &position},
      {SimpleAnimationProps::Rotation, &rotation},
      {SimpleAnimationProps::Scale, &scale},
      {SimpleAnimationProps::Alpha, &alpha},
      {SimpleAnimationProps::Size, &size}};
  return mappings;
}

float SimpleAnimationPropertyUtil::Evaluate(std::string_view exp, const Variables& vars) {
  using ::Kestrum::Nimbo::Math::MathematicalExpression;
  // The evaluator and the dictionary are kept between calls and shared by them, so Evaluate must
  // not run on two threads at once.
  static MathematicalExpression _mathExp;
  static MathematicalExpression::Variables _tempDic;
  // Cleared at the start, not the end, because the throw below leaves the dictionary half filled.
  _tempDic.clear();
  for (const auto& [key, value] : vars) {
    // Keys with "@" are skipped before the check for duplicates, which is why events may repeat
    // and cannot be used in expressions.
    if (!key.starts_with('@') && !_tempDic.emplace(key, value).second)
      throw rt::ArgumentException("The variable " + key + " is there twice.", "vars");
  }
  float result = 0;
  // The check runs inside the guard and before the assignment, so a result that is not finite is
  // logged like a failed expression and leaves 0.
  rt::Guarded([&] { result = RequireFinite(_mathExp.Evaluate(exp, &_tempDic)); });
  return result;
}

bool SimpleAnimationPropertyUtil::IsNumber(std::string_view val) {
  return val.find_first_of("0123456789") != std::string_view::npos;
}

bool SimpleAnimationPropertyUtil::TryGetVal(std::string_view key, const Variables& vars, float& val) {
  // The first of several equal keys wins. The key is compared as it stands, so an event needs its
  // "@".
  const auto found = std::ranges::find(vars, key, &SimpleAnimationDataPair::key);
  val = found == vars.end() ? 0 : found->value;
  return found != vars.end();
}

}  // namespace Kestrum::Nimbo::SimpleAnim
