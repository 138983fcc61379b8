// What games' scripts see of this package. They reach an extension both as a method of the object that it is about and
// as a function of its class.
#include "engine/lua/LuaExport.h"
#include "games-2d/events/AccessExtensions.h"
#include "games-2d/events/TransformExtension.h"
#include "games-2d/events/UIEventTrigger.h"

namespace {

using Kestrum::Framework::ExtensionMethods::AccessExtensions;
using Kestrum::Framework::ExtensionMethods::ObjectExtension;
using Kestrum::Framework::ExtensionMethods::RectTransformExtension;
using Kestrum::Framework::ExtensionMethods::SceneObjectExtension;
using Kestrum::Framework::ExtensionMethods::SpriteExtension;
using Kestrum::Framework::ExtensionMethods::TransformExtension;

using Object = const rt::Ref<rt::Object>&;
using Transform = const rt::Ref<rt::Transform>&;
using Sprite = const rt::Ref<rt::Sprite>&;
using Values = std::optional<std::vector<rt::Box>>;
using Types = std::optional<AccessExtensions::Types>;

// What takes no arguments needs no list of them.
template <class T>
std::vector<T> OrNone(const std::optional<std::vector<T>>& list) {
  return list ? *list : std::vector<T>();
}

}  // namespace

// METHOD makes a method of the object or a function of the class, for each line of a list.
#define METHOD(Class, Name) RT_EXTENSION(Name, &Class::Name)
#define FUNCTION(Class, Name) RT_FUNCTION(Name, &Class::Name)
#define METHOD_AS(Class, Name, ...) RT_EXTENSION(Name, static_cast<__VA_ARGS__>(&Class::Name))
#define FUNCTION_AS(Class, Name, ...) RT_FUNCTION(Name, static_cast<__VA_ARGS__>(&Class::Name))

#define OF_SCENE_OBJECT(X)                                                                                             \
  X(SceneObjectExtension, GetLuaTable), X(SceneObjectExtension, GetLuaTables),                                         \
      X(SceneObjectExtension, GetLuaTableInChildren), X(SceneObjectExtension, GetLuaTablesInChildren),                 \
      X(SceneObjectExtension, GetLuaTableInParent), X(SceneObjectExtension, GetLuaTablesInParent),                     \
      X(SceneObjectExtension, HandleOnCollisionEnter2DEvent), X(SceneObjectExtension, HandleOnCollisionStay2DEvent),   \
      X(SceneObjectExtension, HandleOnCollisionExit2DEvent), X(SceneObjectExtension, HandleOnTriggerEnter2DEvent),     \
      X(SceneObjectExtension, HandleOnTriggerStay2DEvent), X(SceneObjectExtension, HandleOnTriggerExit2DEvent),        \
      X(SceneObjectExtension, UnHandleOnCollisionEnter2DEvent),                                                        \
      X(SceneObjectExtension, UnHandleOnCollisionStay2DEvent),                                                         \
      X(SceneObjectExtension, UnHandleOnCollisionExit2DEvent), X(SceneObjectExtension, UnHandleOnTriggerEnter2DEvent), \
      X(SceneObjectExtension, UnHandleOnTriggerStay2DEvent), X(SceneObjectExtension, UnHandleOnTriggerExit2DEvent)
RT_LUA(rt::SceneObject, OF_SCENE_OBJECT(METHOD));
RT_LUA_FUNCTIONS(Kestrum::Framework::ExtensionMethods::SceneObjectExtension, OF_SCENE_OBJECT(FUNCTION),
                 FUNCTION(SceneObjectExtension, HasLuaData), FUNCTION(SceneObjectExtension, GetLuaData),
                 FUNCTION(SceneObjectExtension, DeleteLuaData), FUNCTION(SceneObjectExtension, DeleteDieLuaData),
                 FUNCTION(SceneObjectExtension, DeleteAllLuaData));

// Destroyed objects have these too.
RT_LUA(rt::Object, RT_EXTENSION(HasLuaData, [](Object self) { return SceneObjectExtension::HasLuaData(self); }),
       RT_EXTENSION(GetLuaData, [](Object self) { return SceneObjectExtension::GetLuaData(self); }),
       RT_EXTENSION(DeleteLuaData, [](Object self) { SceneObjectExtension::DeleteLuaData(self); }),
       RT_EXTENSION(IsNull, [](Object self) { return !self; }));
RT_LUA_FUNCTIONS(Kestrum::Framework::ExtensionMethods::ObjectExtension, FUNCTION(ObjectExtension, IsNull));

#define OF_TRANSFORM(X, XAs)                                                                                        \
  X(TransformExtension, SetX), X(TransformExtension, SetY), X(TransformExtension, SetZ),                            \
      XAs(TransformExtension, SetXY, void (*)(Transform, float, float)),                                            \
      XAs(TransformExtension, SetXY, void (*)(Transform, rt::Vector2)),                                             \
      XAs(TransformExtension, SetXZ, void (*)(Transform, float, float)),                                            \
      XAs(TransformExtension, SetXZ, void (*)(Transform, rt::Vector2)),                                             \
      XAs(TransformExtension, SetXZ, void (*)(Transform, rt::Vector3)), X(TransformExtension, SetXYZ),              \
      X(TransformExtension, SetLocalX), X(TransformExtension, SetLocalY), X(TransformExtension, SetLocalZ),         \
      X(TransformExtension, SetLocalXY), X(TransformExtension, SetLocalXYZ), X(TransformExtension, SetLocalAngleX), \
      X(TransformExtension, SetLocalAngleY), X(TransformExtension, SetLocalAngleZ),                                 \
      X(TransformExtension, SetLocalAngleXYZ), X(TransformExtension, SetLocalScaleX),                               \
      X(TransformExtension, SetLocalScaleY), X(TransformExtension, SetLocalScaleZ),                                 \
      X(TransformExtension, SetLocalScaleXYZ), X(TransformExtension, GetActiveChildCount),                          \
      X(TransformExtension, GetPath), X(TransformExtension, IndexInParent),                                         \
      X(TransformExtension, SetActiveInChildren), X(TransformExtension, EqualsInHierarchy),                         \
      X(TransformExtension, DestroyChildren), X(TransformExtension, SetChildrenLayer),                              \
      X(TransformExtension, GetLuaTable), X(TransformExtension, GetLuaTables),                                      \
      X(TransformExtension, GetLuaTableInChildren), X(TransformExtension, GetLuaTablesInChildren),                  \
      X(TransformExtension, GetLuaTableInParent), X(TransformExtension, GetLuaTablesInParent),                      \
      X(TransformExtension, IsInCamera)
RT_LUA(rt::Transform, OF_TRANSFORM(METHOD, METHOD_AS));
RT_LUA_FUNCTIONS(Kestrum::Framework::ExtensionMethods::TransformExtension, OF_TRANSFORM(FUNCTION, FUNCTION_AS));

#define OF_RECTANGLE(X)                                                                                         \
  X(RectTransformExtension, CopyFrom), X(RectTransformExtension, SetLeft), X(RectTransformExtension, SetRight), \
      X(RectTransformExtension, SetTop), X(RectTransformExtension, SetBottom),                                  \
      X(RectTransformExtension, SetAnchoredX), X(RectTransformExtension, SetAnchoredY),                         \
      X(RectTransformExtension, SetWidth), X(RectTransformExtension, SetHeight),                                \
      X(RectTransformExtension, GetScreenRect)
RT_LUA(rt::RectTransform, OF_RECTANGLE(METHOD));
RT_LUA_FUNCTIONS(Kestrum::Framework::ExtensionMethods::RectTransformExtension, OF_RECTANGLE(FUNCTION));

// Scripts give the kind of a vertex's property as its number.
#define OF_SPRITE(X, XAs)                                                              \
  X(SpriteExtension, InjectBoneWeights), X(SpriteExtension, InjectVertexBlendWeights), \
      XAs(SpriteExtension, InjectBoneVertexProperty, void (*)(Sprite, Sprite, int))
RT_LUA(rt::Sprite, OF_SPRITE(METHOD, METHOD_AS));
RT_LUA_FUNCTIONS(Kestrum::Framework::ExtensionMethods::SpriteExtension, OF_SPRITE(FUNCTION, FUNCTION_AS));

RT_LUA(Kestrum::Framework::ExtensionMethods::MethodInfo,
       RT_EXTENSION(Invoke, [](Self& self, rt::Box o, Values args) { return self.Invoke(o, OrNone(args)); }));
RT_LUA_FUNCTIONS(Kestrum::Framework::ExtensionMethods::AccessExtensions,
                 RT_FUNCTION(InvokeConstructor,
                             [](rt::TypeRef type, Types paramTypes, Values paramValues) {
                               return Self::InvokeConstructor(type, OrNone(paramTypes), OrNone(paramValues));
                             }),
                 FUNCTION(AccessExtensions, GetMethod),
                 RT_FUNCTION(Invoke, [](rt::Box o, std::string name,
                                        Values args) { return Self::Invoke(o, name, OrNone(args)); }),
                 FUNCTION_AS(AccessExtensions, GetFieldValue, rt::Box (*)(const rt::Box&, const std::string&)),
                 FUNCTION(AccessExtensions, SetFieldValue),
                 FUNCTION_AS(AccessExtensions, GetPropertyValue, rt::Box (*)(const rt::Box&, const std::string&)),
                 FUNCTION(AccessExtensions, SetPropertyValue));

RT_LUA_ENUM(Kestrum::Framework::Events::PassEventType);
RT_LUA(Kestrum::Framework::Events::UIEventTrigger, RT_LUA_EVENT(onEnter), RT_LUA_EVENT(onExit), RT_LUA_EVENT(onDown),
       RT_LUA_EVENT(onUp), RT_LUA_EVENT(onClick), RT_LUA_EVENT(onInitializePotentialDrag), RT_LUA_EVENT(onBeginDrag),
       RT_LUA_EVENT(onDrag), RT_LUA_EVENT(onEndDrag), RT_LUA_EVENT(onDrop), RT_LUA_EVENT(onScroll),
       RT_LUA_EVENT(onUpdateSelected), RT_LUA_EVENT(onSelect), RT_LUA_EVENT(onDeselect), RT_LUA_EVENT(onMove),
       RT_LUA_EVENT(onSubmit), RT_LUA_EVENT(onCancel));
