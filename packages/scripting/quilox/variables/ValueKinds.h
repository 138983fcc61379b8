#pragma once
#include <optional>
#include <string>

#include "engine/math/Gradient.h"
#include "engine/math/Matrix.h"
#include "engine/math/Shapes.h"
#include "engine/scene/Component.h"
#include "scripting/quilox/variables/IEaseEvaluator.h"

// The table of what variables can hold. Each kind comes in four forms, and each form has its classes:
//
//   value type                       reference        constant source            factory
//   int                              IntRef           BasicIntRefType            VRef::Basic::Int
//   rt::Ref<List<int>>               IntListRef       BasicIntListRefType        VRef::Basic::IntList
//   rt::Ref<StringKeyMapInt>         IntMapRef        BasicIntMapRefType         VRef::Basic::IntList
//   rt::Ref<StringKeyMapIntList>     IntMapListRef    BasicIntMapListRefType     VRef::Basic::IntList
//
// These are names for instances of a few templates. Content knows them by the same names: "Quillfox.IntRef".
#define QUILLFOX_PLAIN_KINDS(X) \
  X(Int, int)                   \
  X(Float, float)               \
  X(String, Text)               \
  X(Bool, bool)                 \
  X(Vector2, rt::Vector2)       \
  X(Vector3, rt::Vector3)       \
  X(Vector4, rt::Vector4)       \
  X(Quaternion, rt::Quaternion) \
  X(Rect, rt::Rect)             \
  X(Matrix4x4, rt::Matrix4x4)   \
  X(Color, rt::Color)
#define QUILLFOX_OBJECT_KINDS(X)           \
  X(Transform, rt::Ref<rt::Transform>)     \
  X(SceneObject, rt::Ref<rt::SceneObject>) \
  X(Object, rt::Ref<rt::EngineObject>)     \
  X(Component, rt::Ref<rt::Component>)     \
  X(EaseEval, rt::Ref<IEaseEvaluator>)
// Gradients have no factories.
#define QUILLFOX_FACTORY_KINDS(X) QUILLFOX_PLAIN_KINDS(X) QUILLFOX_OBJECT_KINDS(X)
#define QUILLFOX_KINDS(X) QUILLFOX_FACTORY_KINDS(X) X(Gradient, rt::Ref<rt::Gradient>)
#define QUILLFOX_FORMS(X, Kind, T)          \
  X(Kind, T)                                \
  X(Kind##List, rt::Ref<List<T>>)           \
  X(Kind##Map, rt::Ref<StringKeyMap##Kind>) \
  X(Kind##MapList, rt::Ref<StringKeyMap##Kind##List>)

namespace Quillfox {

// A text that may be absent, which is not the same as empty.
using Text = std::optional<std::string>;

template <class T>
class List;
template <class T>
class StringKeyMap;
template <class T>
class NamedMap;
template <class T>
class VariableRef;
template <class T>
class BasicRefType;

// The beginning of the class names for a value type: "Int", "IntMapList".
template <class T>
inline constexpr const char* kKindName = nullptr;

#define QUILLFOX_NAME_FORM(Name, T)                  \
  template <>                                        \
  inline constexpr const char* kKindName<T> = #Name; \
  using Name##Ref = VariableRef<T>;                  \
  using Basic##Name##RefType = BasicRefType<T>;
#define QUILLFOX_NAME_KIND(Kind, T)                            \
  using StringKeyMap##Kind = NamedMap<T>;                      \
  using StringKeyMap##Kind##List = NamedMap<rt::Ref<List<T>>>; \
  QUILLFOX_FORMS(QUILLFOX_NAME_FORM, Kind, T)
QUILLFOX_KINDS(QUILLFOX_NAME_KIND)
#undef QUILLFOX_NAME_KIND
#undef QUILLFOX_NAME_FORM

// What a value type is made of. `Described` is the type that its boxed values have: the class for a reference, the
// string for a text. `Element` is the single value in the end.
template <class T>
struct ValueTraits {
  using Described = T;
  using Element = T;
};
template <>
struct ValueTraits<Text> {
  using Described = std::string;
  using Element = Text;
};
template <class T>
struct ValueTraits<rt::Ref<T>> {
  using Described = T;
  using Element = rt::Ref<T>;
};
template <template <class> class Collection, class T>
struct ValueTraits<rt::Ref<Collection<T>>> {
  using Described = Collection<T>;
  using Element = typename ValueTraits<T>::Element;
};

template <class T>
const rt::Type& ValueTypeOf() {
  return rt::TypeOf<typename ValueTraits<T>::Described>();
}

// Values are equal component by component, objects by identity. Not-a-number equals itself.
template <class T>
bool SameValue(const T& a, const T& b) {
  if constexpr (std::is_floating_point_v<T>) return a == b || (a != a && b != b);
  return a == b;
}
// Boxed values are also of one type.
inline bool SameValue(const rt::Box& a, const rt::Box& b) {
  return a.Is<float>() && b.Is<float>() ? SameValue(a.Get<float>(), b.Get<float>()) : a == b;
}

}  // namespace Quillfox
