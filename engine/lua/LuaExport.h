#pragma once
// Shows a class to Lua scripts under its full name, with dots: Kestrum.Modules.Audio.AudioManager. One line behind the
// class's description, or in one file for several classes of a package; there is no central list.
//
//   RT_LUA(Audio::AudioManager);                    all that its RT_CLASS describes and does not hide
//   RT_LUA_ONLY(Audio::Player, "Stop Volume");      these alone; "Volume" is also GetVolume and SetVolume
//   RT_LUA(Audio::Player, RT_METHOD(Mute),          and more than is described
//          RT_EXTENSION(Fade, [](Self& self, float to) { self.FadeTo(to, 1); }));
//   RT_LUA_ENUM(Audio::Channel);                    its values, as numbers
//   RT_LUA_FUNCTIONS(Audio::Mixer, RT_FUNCTION(Mute, &MuteAll));      a class that has no description
//
// What scripts see of a class:
//   local player = Audio.Player("voice")       an RT_CONSTRUCTOR, or a record's fields in their order
//   player.volume = 0.5; player:Stop()         its own members and those of exported bases
//   player.Volume                              the method GetVolume(), as a property
//   Audio.AudioManager.Instance                static members, on the class
//   object:GetComponent(rt.Button)             the class itself, where a method takes a TypeRef
//   list.Count, list[0], #list                 a copy of a C++ list or array; methods take tables for them
//   for i, item in ipairs(list) do end         from 0 on, as pairs(list) goes
//   tween.onKill:Add(function() end)           an RT_LUA_EVENT(onKill); functions also stand for delegates
// Numbers stand for enumerations, texts for bytes, and nil for none. Records are copied. A member named "__add" or the
// like is the operator. Each call checks what it is given and throws a Lua error that names the script and line; the
// members of a destroyed object can only be asked for by IsDestroyed().
#include "engine/core/DescribeCalls.h"
#include "engine/core/Event.h"

namespace rt {

// One line of the kinds above. Lines of one class add up.
class LuaExport {
 public:
  LuaExport(const char* path, TypeFn type, const char* only, std::span<const Member> more);
  LuaExport(const LuaExport&) = delete;

  std::string GetPath() const;  // "Kestrum.Modules.Audio.AudioManager"
  const Type& GetType() const { return _type(); }
  // The names that the line gives, empty when it exports everything.
  std::vector<std::string_view> GetNames() const;
  bool Has(const Member& member) const;
  std::span<const Member> GetMore() const { return _more; }
  const LuaExport* GetNext() const { return _next; }

  // The first of all lines in the program.
  static const LuaExport* GetFirst();

 private:
  const char* _path;
  TypeFn _type;
  const char* _only;
  std::span<const Member> _more;
  const LuaExport* _next;
};

// Returns all that scripts can call, read or write on a class and its objects.
std::vector<std::string> GetLuaNames(const Type& type);

#define RT_LUA(T, ...) RT_LUA_ONLY(T, nullptr __VA_OPT__(, ) __VA_ARGS__)
#define RT_LUA_ONLY(T, names, ...) RT_LUA_LINE(__COUNTER__, T, names __VA_OPT__(, ) __VA_ARGS__)
#define RT_LUA_FUNCTIONS(T, ...) RT_LUA_FUNCTIONS_LINE(__COUNTER__, T, __VA_ARGS__)
#define RT_LUA_FUNCTIONS_LINE(n, T, ...)                                                               \
  namespace {                                                                                          \
  struct RT_JOIN(LuaMembers, n) {                                                                      \
    using Self = T;                                                                                    \
    static constexpr ::rt::Member list[] = {__VA_ARGS__};                                              \
    static const ::rt::Type& StaticType() {                                                            \
      static const ::rt::Type type(::rt::detail::DescribeInit<RT_JOIN(LuaMembers, n)>(#T, {}));        \
      return type;                                                                                     \
    }                                                                                                  \
  };                                                                                                   \
  }                                                                                                    \
  static const ::rt::LuaExport RT_JOIN(luaExport, n)(#T, &RT_JOIN(LuaMembers, n)::StaticType, nullptr, \
                                                     RT_JOIN(LuaMembers, n)::list)
#define RT_LUA_ENUM(E) static const ::rt::LuaExport RT_JOIN(luaExport, __COUNTER__)(#E, &::rt::TypeOf<E>, nullptr, {})
#define RT_LUA_LINE(n, T, names, ...)                                                   \
  namespace {                                                                           \
  struct RT_JOIN(LuaMembers, n) {                                                       \
    using Self = T;                                                                     \
    static constexpr ::rt::Member list[] = {::rt::Member() __VA_OPT__(, ) __VA_ARGS__}; \
  };                                                                                    \
  }                                                                                     \
  static const ::rt::LuaExport RT_JOIN(luaExport, n)(#T, &::rt::TypeOf<T>, names,       \
                                                     std::span(RT_JOIN(LuaMembers, n)::list).subspan(1))

namespace detail {
// Calls when the script's environment ends that the function comes from, or at once if it has. The call can be dropped
// before by the same function and reason.
void CallAtLuaEnd(const DelegateBase& function, const void* reason, Action<> call);
void DropCallAtLuaEnd(const DelegateBase& function, const void* reason);
}  // namespace detail

// An event of an object as scripts hold it. It keeps the object.
template <class E, class... A>
struct LuaEvent {
  Ref<Object> owner;
  E* event = nullptr;
  void Add(Action<A...> listener) {
    event->Add(listener);
    // The program's own events stay when the game goes.
    if (owner.IsNull()) detail::CallAtLuaEnd(listener, event, [event = event, listener] { event->Remove(listener); });
  }
  void Remove(Action<A...> listener) {
    event->Remove(listener);
    if (owner.IsNull()) detail::DropCallAtLuaEnd(listener, event);
  }
  RT_TEMPLATE_RECORD(LuaEvent, RT_METHOD(Add), RT_METHOD(Remove))
};
#define RT_LUA_EVENT(x) ::rt::detail::MakeLuaEvent<Self, &Self::x>(#x)
#define RT_LUA_STATIC_EVENT(x) ::rt::detail::MakeStaticLuaEvent<&Self::x>("Get" #x)

namespace detail {
template <template <class...> class E, class... A>
LuaEvent<E<A...>, A...> ToLuaEvent(Ref<Object> owner, E<A...>& event) {
  return {std::move(owner), &event};
}
template <class Self, auto Field>
constexpr Member MakeLuaEvent(const char* name) {
  Member member;
  member.kind = MemberKind::Property;
  member.readOnly = true;
  member.name = name;
  member.type = &TypeOf<decltype(ToLuaEvent(nullptr, std::declval<Self&>().*Field))>;
  member.get = [](const void* self) -> Box {
    Self* object = static_cast<Self*>(const_cast<void*>(self));
    return ToLuaEvent(object, object->*Field);
  };
  return member;
}
template <auto Place>
auto GetStaticLuaEvent() {
  return ToLuaEvent(nullptr, *Place);
}
template <auto Place>
constexpr Member MakeStaticLuaEvent(const char* name) {
  return Method<void, &GetStaticLuaEvent<Place>>::Make(name);
}
}  // namespace detail
}  // namespace rt
