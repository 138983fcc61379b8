/*
 * Carries values between the engine's reflected types and a Lua stack, both ways. Push picks by
 * the type's kind: plain values become Lua booleans, numbers and strings, engine objects become
 * userdata found again through a table in the registry, and other values are copied into a
 * userdata of their own. Read goes the other way: it appends one argument of the wanted type to a
 * LuaArguments, or returns false and appends nothing when the Lua value does not fit. Lists and
 * maps call Read for their items and count on that rule, while ReadAny lets the Lua value itself
 * decide the type.
 */
#include "engine/core/TypeRef.h"
#include "engine/core/WithNumber.h"
#include "engine/lua/internal/LuaState.h"
#include "engine/math/Color.h"
#include "engine/math/Vector.h"

namespace rt {

// Asks for a list that can grow, because Push and ReadList treat such a value as a
// std::vector<uint8_t>; a fixed array of bytes has another layout and goes the way of other lists.
static bool IsBytes(const Type& type) {
  return type.GetKind() == Kind::List && type.GetContainer().resize &&
         &type.GetContainer().element() == &TypeOf<uint8_t>();
}

// ---- To Lua

LuaValue* LuaState::NewValue(lua_State* L, LuaClass& parent, size_t size, size_t alignment) {
  constexpr size_t kLuaAlignment = 8;
  // The value lies behind the LuaValue header in the same block. For an alignment above 8, Lua's
  // block may start at an unsuitable address, so there is slack for moving the value forward by up
  // to alignment - 1 bytes.
  const size_t room = size + (alignment > kLuaAlignment ? alignment : 0);
  auto* value = static_cast<LuaValue*>(lua_newuserdatauv(L, sizeof(LuaValue) + room, 0));
  ::new (value) LuaValue{&parent, nullptr, nullptr};
  const auto end = reinterpret_cast<uintptr_t>(value + 1);
  // Rounds the end of the header up to the next multiple of the alignment: with an alignment of
  // 16, an end at 40 gives 48, and an end at 48 stays.
  value->self = reinterpret_cast<void*>((end + alignment - 1) / alignment * alignment);
  return value;
}

void LuaState::PushCopy(lua_State* L, const Type& type, const void* value) {
  if (!type.GetOps().copy) throw NotSupportedException("scripts cannot hold a " + std::string(type.GetFullName()));
  if (_closing != Closing::No) throw ObjectDisposedException("the Lua environment is ending");  // as for objects
  LuaClass& parent = GetClass(L, type, const_cast<void*>(value), nullptr);
  LuaValue* made = NewValue(L, parent, type.GetSize(), type.GetAlignment());
  type.GetOps().copy(made->self, value);
  // The metatable comes after the copy. If copying throws, the userdata has none yet, so no
  // finaliser of the class meets memory that holds no value.
  lua_rawgeti(L, LUA_REGISTRYINDEX, parent.metatable);
  lua_setmetatable(L, -2);
}

// Gives one object the same userdata as long as the table of objects still has it, so scripts can
// compare objects and use them as keys. Objects that merely wrap a Lua table or function go back
// as that table or function.
void LuaState::PushObject(lua_State* L, Object* object) {
  if (!object) return lua_pushnil(L);
  const Type* type = &object->GetType();
  if (const LuaHandle* handle = FindHandle(*object)) {
    LuaState* state = handle->GetState();
    // A handle's place is a number in one environment's registry and would name something else in
    // another, so mixing them is an error. A handle whose environment is gone has no state and
    // becomes nil.
    if (state && state != this) throw ArgumentException("a table or function of another environment");
    if (state)
      lua_rawgeti(L, LUA_REGISTRYINDEX, handle->GetPlace());
    else
      lua_pushnil(L);
    return;
  }
  lua_rawgeti(L, LUA_REGISTRYINDEX, _objects);
  // The stack holds the table and above it the userdata found; removing slot -2 leaves the
  // userdata as the one result.
  if (lua_rawgetp(L, -1, object) == LUA_TUSERDATA) return lua_remove(L, -2);
  lua_pop(L, 1);
  // Lua would run no finaliser for it any more.
  if (_closing != Closing::No) return lua_pop(L, 1), lua_pushnil(L);
  // Nothing here may outlive a game's code, so its objects show as the platform's class that they derive from.
  for (const Type::Ancestor& ancestor : object->GetType().GetAncestors()) {
    // Takes the first ancestor, in the order of GetAncestors, that stays loaded; from then on type
    // is no longer unloadable and the condition fails for the rest.
    if (type->IsUnloadable() && !ancestor.type->IsUnloadable()) type = ancestor.type;
  }
  if (type->IsUnloadable()) type = &Object::StaticType();
  // The address seen as the chosen class may differ from the object's own, so the userdata keeps
  // both: self for calls on the class, object as the reference that ReadAny and Read hand back.
  // The table is keyed by the object's own address.
  void* self = Type::Cast(object, *type);
  LuaClass& parent = GetClass(L, *type, self, object);
  // No room is asked for behind the header, since self is set to the object itself on the next
  // line.
  LuaValue* value = NewValue(L, parent, 0, 1);
  value->self = self;
  value->object = object;
  lua_rawgeti(L, LUA_REGISTRYINDEX, parent.metatable);
  lua_setmetatable(L, -2);
  // lua_rawsetp pops what it stores, so a second reference is pushed first. The table then lies at
  // -3, below the two references, and at -2 once one has been popped.
  lua_pushvalue(L, -1);
  lua_rawsetp(L, -3, object);
  lua_remove(L, -2);
}

// An empty box has no type and becomes nil.
void LuaState::Push(lua_State* L, const Box& value) {
  const Type* type = value.GetType();
  if (!type) return lua_pushnil(L);
  if (type->GetKind() == Kind::Object) return PushObject(L, value.GetObject());
  Push(L, *type, value.GetData());
}

// The pointer must lead to a value of exactly this type, since the branches cast it without a
// check. Optionals and boxes call Push again with what they hold, so an optional holding 5 arrives
// in Lua as plain 5.
void LuaState::Push(lua_State* L, const Type& type, const void* value) {
  switch (type.GetKind()) {
    case Kind::Bool:
      return lua_pushboolean(L, *static_cast<const bool*>(value));
    case Kind::Enum:
      return lua_pushinteger(L, EnumNumber(type, value));
    case Kind::String: {
      const auto& text = *static_cast<const std::string*>(value);
      lua_pushlstring(L, text.data(), text.size());
      return;
    }
    case Kind::Object:
      return PushObject(L, static_cast<Object*>(const_cast<void*>(value)));
    case Kind::Ref:
      return PushObject(L, type.GetContainer().get(value));
    case Kind::WeakRef: {
      const Box kept(type, value);
      return PushObject(L, kept.GetObject());
    }
    case Kind::Optional: {
      // An empty optional has no element 0, so at gives null and the script sees nil.
      const void* inner = type.GetContainer().at(const_cast<void*>(value), 0);
      return inner ? Push(L, type.GetContainer().element(), inner) : lua_pushnil(L);
    }
    case Kind::Box:
      return Push(L, *static_cast<const Box*>(value));
    case Kind::Opaque:
      if (&type == &TypeOf<TypeRef>()) {
        const Type* named = static_cast<const TypeRef*>(value)->Get();
        return named ? PushClass(L, *named) : lua_pushnil(L);
      }
      if (IsDelegate(type)) {
        // Delegates of other signatures are read as Action<> too, which needs IsNull and GetTarget
        // to work alike for them all.
        const auto& delegate = *static_cast<const Action<>*>(value);
        if (delegate.IsNull()) return lua_pushnil(L);
        Ref<Object> target = delegate.GetTarget();
        // A delegate made from a script's function is pushed by way of its target, so that
        // PushObject can give back the Lua function instead of a copy of the delegate.
        if (!target.IsNull() && &target.GetObject()->GetType() == &LuaFunction::StaticType())
          return PushObject(L, target.GetObject());
      }
      return PushCopy(L, type, value);
    case Kind::List:
      if (IsBytes(type)) {
        // Passed with its length, so zero bytes inside survive. ReadList takes such a string back
        // as bytes.
        const auto& bytes = *static_cast<const std::vector<uint8_t>*>(value);
        lua_pushlstring(L, reinterpret_cast<const char*>(bytes.data()), bytes.size());
        return;
      }
      return PushCopy(L, type, value);
    default: {
      const bool isNumber = WithNumber(type.GetKind(), value, [L]<class T>(const T& number) {
        if constexpr (std::is_floating_point_v<T>)
          lua_pushnumber(L, number);
        else
          lua_pushinteger(L, lua_Integer(number));
      });
      if (!isNumber) PushCopy(L, type, value);
    }
  }
}

// ---- From Lua

static bool ReadNumber(lua_State* L, int index, const Type& type, LuaArguments& to, bool isStrict) {
  // lua_type is asked rather than lua_isnumber, which would also accept text such as "7".
  if (lua_type(L, index) != LUA_TNUMBER) return false;
  alignas(8) std::byte place[8];
  bool fits = true;
  WithNumber(type.GetKind(), static_cast<void*>(place), [&]<class T>(T& number) {
    if constexpr (std::is_floating_point_v<T>) {
      number = T(lua_tonumber(L, index));
    } else {
      int isWhole = 0;
      const lua_Integer given = lua_tointegerx(L, index, &isWhole);
      number = static_cast<T>(given);
      // A whole float such as 3.0 passes for an integer unless isStrict is set; 3.5 does not. The
      // cast must also give the number back: 300 for a uint8_t becomes 44 and is refused. Types of
      // 8 bytes skip that test, so an unsigned number that Push made negative returns with the
      // same bits.
      fits = isWhole && (!isStrict || lua_isinteger(L, index)) && (sizeof(T) == 8 || lua_Integer(number) == given);
    }
  });
  if (fits) to.Add(type, place);
  return fits;
}

// Whether the number combines several values of an enumeration of flags: one that has a value for each bit, and does
// not just count its values.
static bool IsCombination(std::span<const EnumValue> values, int64_t number) {
  // Values 0, 1, 2 and 4 give all = bits = 7, most = 4 and count = 3, so 5 is a combination and 8
  // is not. Values 0, 1, 2 and 3 merely count: most is 3 and so is count, and nothing passes. A
  // negative value makes least negative and rules the enumeration out.
  int64_t all = 0, bits = 0, least = 0, most = 0, count = 0;
  for (const EnumValue& value : values) {
    count += value.value != 0;
    all |= value.value;
    // Values with a single bit set; zero passes the test as well but adds no bit.
    if ((value.value & (value.value - 1)) == 0) bits |= value.value;
    least = std::min(least, value.value);
    most = std::max(most, value.value);
  }
  return number > 0 && (number & ~all) == 0 && least == 0 && bits == all && most > count;
}

static bool ReadEnum(lua_State* L, int index, const Type& type, LuaArguments& to, bool isStrict) {
  int isWhole = 0;
  if (lua_type(L, index) != LUA_TNUMBER || (isStrict && !lua_isinteger(L, index))) return false;
  const lua_Integer number = lua_tointegerx(L, index, &isWhole);
  const std::span<const EnumValue> values = type.GetValues();
  const bool isKnown = std::ranges::any_of(values, [&](const EnumValue& value) { return value.value == number; });
  // For 2.5 the conversion fails and number is 0, which may well be a known value, so isWhole has
  // to be asked too.
  if (!isWhole || (!isKnown && !IsCombination(values, number))) return false;
  // The machine's byte order puts the low bytes first, whatever the enumeration's size.
  to.Add(type, &number);
  return true;
}

// Both types must match exactly, one the wanted type and the other that of the userdata. They are
// deduced from the function pointer.
template <class Given, class Wanted>
static bool Convert(const LuaValue& value, const Type& type, LuaArguments& to, Wanted (*convert)(Given)) {
  if (&type != &TypeOf<Wanted>() || &value.parent->type != &TypeOf<Given>()) return false;
  to.Add(convert(*static_cast<const Given*>(value.self)));
  return true;
}

// A point of the plane stands for one in space, a colour in floats for one in bytes, and the other way round.
static bool ReadSimilar(const LuaValue& value, const Type& type, LuaArguments& to) {
  // The + turns a lambda into the function pointer that Convert deduces its types from. The chain
  // stops at the first conversion that fits, so at most one argument is added.
  return Convert(
             value, type, to,
             +[](Vector2 point) {
               return Vector3{point.x, point.y, 0};
             }) ||
         Convert(
             value, type, to,
             +[](Vector3 point) {
               return Vector2{point.x, point.y};
             }) ||
         Convert(
             value, type, to, +[](Color color) { return color.To32(); }) ||
         Convert(
             value, type, to, +[](Color32 color) { return Color::From32(color); });
}

// A userdata of exactly the wanted type is taken first. Then the kind decides, and conversions
// between similar types come last and are left out when isStrict is set.
bool LuaState::Read(lua_State* L, int index, const Type& type, LuaArguments& to, bool isStrict) {
  const int given = lua_type(L, index);
  const LuaValue* held = LuaValue::At(L, index);
  if (held && held->self && &held->parent->type == &type) {
    to.Add(type, held->self);
    return true;
  }
  switch (type.GetKind()) {
    case Kind::Bool: {
      if (given != LUA_TBOOLEAN && (given != LUA_TNIL || isStrict)) return false;  // nil is false, as in conditions
      const bool value = lua_toboolean(L, index);
      to.Add(type, &value);
      return true;
    }
    case Kind::Enum:
      return ReadEnum(L, index, type, to, isStrict);
    case Kind::String: {
      if (given == LUA_TNIL && !isStrict) {  // no text is an empty one
        to.Add(std::string());
        return true;
      }
      if (given != LUA_TSTRING && (isStrict || given != LUA_TNUMBER)) return false;
      size_t size = 0;
      if (given == LUA_TNUMBER) lua_pushvalue(L, index);  // a conversion changes the value in place
      // For a number the text belongs to the copy on top of the stack, which is popped once the
      // string has been built. Converting a key in place would also make ReadMap's lua_next lose
      // its way.
      const char* text = lua_tolstring(L, given == LUA_TNUMBER ? -1 : index, &size);
      to.Add(std::string(text, size));
      if (given == LUA_TNUMBER) lua_pop(L, 1);
      return true;
    }
    case Kind::Optional:
      // LUA_TNONE is below LUA_TNIL, so an argument left out counts as nil here and in the tests
      // like it.
      if (given <= LUA_TNIL) {
        to.Add();
        return true;
      }
      return Read(L, index, type.GetContainer().element(), to, isStrict);
    case Kind::Ref:
    case Kind::WeakRef: {
      if (given <= LUA_TNIL) {
        to.Add();
        return true;
      }
      Ref<Object> object;
      if (held)
        object = held->object;
      else if (given == LUA_TTABLE)
        object = ReadTable(L, index);
      else if (given == LUA_TFUNCTION)
        object = ReadFunction(L, index);
      // Numbers, text and userdata that hold a plain value leave object empty and are refused, as
      // is an object of another class.
      if (object.IsNull() || !Type::Cast(object.GetObject(), type.GetContainer().element())) return false;
      to.Add(std::move(object));
      return true;
    }
    case Kind::Box:
      to.Add(ReadAny(L, index));
      return true;
    case Kind::List:
      return ReadList(L, index, type, to);
    case Kind::Map:
      return ReadMap(L, index, type, to);
    default:
      break;
  }
  if (type.IsNumber()) return ReadNumber(L, index, type, to, isStrict);
  if (&type == &TypeOf<TypeRef>()) {
    const Type* named = ReadClass(L, index);
    // nil gives an empty TypeRef, while something else that is no class is refused.
    if (!named && given > LUA_TNIL) return false;
    to.Add(named ? TypeRef(*named) : TypeRef());
    return true;
  }
  if (IsDelegate(type) && (given <= LUA_TNIL || given == LUA_TFUNCTION)) {
    // Calls the second of the delegate type's own members, without an instance, with the boxed
    // function or an empty box; its result is the delegate. This depends on the order in which
    // delegates declare their members.
    Box function = given == LUA_TFUNCTION ? Box(Ref<BoxedFunction>(ReadFunction(L, index))) : Box();
    to.Add(type.GetOwnMembers()[1].invoke(nullptr, {&function, 1}));
    return true;
  }
  return held && held->self && !isStrict && ReadSimilar(*held, type, to);
}

// Lua finds a table's length by trial, and a few well-placed items can lead it to billions.
static bool HasItemsFor(lua_State* L, int table, size_t length) {
  constexpr size_t kHarmless = 1024;
  if (length <= kHarmless) return true;
  size_t items = 0;
  // Counts the keys of the table whatever they are. The index must be absolute, since the pushed
  // key shifts relative ones.
  for (lua_pushnil(L); lua_next(L, table); lua_pop(L, 1)) ++items;
  // Up to half may be holes: a length of 4096 needs 2048 items.
  return items >= length / 2;
}

// Takes a string for bytes, a table, or a userdata holding another kind of list. One item that
// does not fit refuses the whole list.
bool LuaState::ReadList(lua_State* L, int index, const Type& type, LuaArguments& to) {
  if (IsBytes(type) && lua_type(L, index) == LUA_TSTRING) {
    size_t size = 0;
    const auto* text = reinterpret_cast<const uint8_t*>(lua_tolstring(L, index, &size));
    to.Add(std::vector<uint8_t>(text, text + size));
    return true;
  }
  const ContainerOps& ops = type.GetContainer();
  const LuaValue* value = LuaValue::At(L, index);
  // Another kind of list is read item by item, as a table is: points of the plane may stand where places are wanted.
  const bool isList = value && value->self && value->parent->type.GetKind() == Kind::List;
  if (!isList && lua_type(L, index) != LUA_TTABLE) return false;
  const ContainerOps* given = isList ? &value->parent->type.GetContainer() : nullptr;
  const size_t size = given ? given->size(value->self) : lua_rawlen(L, index);
  // A shorter list is accepted for a fixed size; the places behind it keep what Box::Of gave them.
  if (!ops.resize && size > ops.fixedSize) return false;
  const int table = lua_absindex(L, index);
  // Lists may hold lists, and each level keeps an item on the stack while the next one reads, so
  // room is asked for at each level.
  luaL_checkstack(L, 4, nullptr);
  // Must come before the resize, which takes memory for the full length.
  if (!given && !HasItemsFor(L, table, size)) return false;
  Box list = Box::Of(type);
  if (ops.resize) ops.resize(list.GetData(), size);
  for (size_t i = 0; i < size; ++i) {
    if (given)
      Push(L, given->element(), given->at(value->self, i));
    else
      lua_rawgeti(L, table, lua_Integer(i + 1));
    LuaArguments item;
    // A hole reads as nil: it refuses a list of numbers but makes an empty reference in a list of
    // objects. The item is popped before leaving, so the caller finds its stack as it was.
    if (!Read(L, -1, ops.element(), item)) return lua_pop(L, 1), false;
    lua_pop(L, 1);
    ops.element().Assign(ops.at(list.GetData(), i), item.Get()[0]);
  }
  to.Add(std::move(list));
  return true;
}

bool LuaState::ReadMap(lua_State* L, int index, const Type& type, LuaArguments& to) {
  const ContainerOps& ops = type.GetContainer();
  if (lua_type(L, index) != LUA_TTABLE) return false;
  Box map = Box::Of(type);
  const int table = lua_absindex(L, index);
  luaL_checkstack(L, 6, nullptr);
  for (lua_pushnil(L); lua_next(L, table); lua_pop(L, 1)) {
    LuaArguments entry;
    // The key at -2 is read before the value at -1, so entry holds the key at 0 and the value at
    // 1. Read leaves the stack level, which keeps both indices right.
    for (int part : {-2, -1}) {
      const Type& wanted = part == -2 ? ops.key() : ops.element();
      // Pops the key as well, which lua_next would otherwise have taken for its next step.
      if (!Read(L, part, wanted, entry)) return lua_pop(L, 2), false;
    }
    ops.element().Assign(ops.insert(map.GetData(), entry.Get()[0].GetData()), entry.Get()[1]);
  }
  to.Add(std::move(map));
  return true;
}

Box LuaState::ReadAny(lua_State* L, int index) {
  switch (lua_type(L, index)) {
    case LUA_TBOOLEAN:
      return bool(lua_toboolean(L, index));
    case LUA_TNUMBER: {
      if (!lua_isinteger(L, index)) return double(lua_tonumber(L, index));
      const lua_Integer number = lua_tointeger(L, index);
      // 5 becomes an int32_t; 3000000000 does not survive the cast and becomes an int64_t. 5.0 was
      // already boxed as a double above.
      return int32_t(number) == number ? Box(int32_t(number)) : Box(int64_t(number));
    }
    case LUA_TSTRING: {
      size_t size = 0;
      const char* text = lua_tolstring(L, index, &size);
      return std::string(text, size);
    }
    case LUA_TTABLE: {
      // Classes are tables too, so that is asked first; other tables go to ReadTable.
      if (const Type* type = ReadClass(L, index)) return TypeRef(*type);
      return ReadTable(L, index);
    }
    case LUA_TFUNCTION:
      return ReadFunction(L, index);
    case LUA_TUSERDATA: {
      // The cast counts on full userdata having been made by NewValue. Light userdata have another
      // type in Lua and give an empty box.
      const auto& value = *static_cast<LuaValue*>(lua_touserdata(L, index));
      if (!value.self) return {};
      return value.object.IsNull() ? Box(value.parent->type, value.self) : Box(value.object);
    }
    default:
      return {};
  }
}

}  // namespace rt
