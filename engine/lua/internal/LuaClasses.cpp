/*
 * Gives scripts the program's exported types by turning reflected members into Lua metatables and
 * class tables. DescribeClass gathers a type's members as the LuaNames of a LuaClass, PushNames
 * puts these into a Lua table, and GetClass or PushClass hands that table to handlers that look
 * the LuaName up again for a read, write or call. For a call, Choose picks the form that the
 * arguments fit. The state keeps the LuaClass behind such a table, because the Lua functions hold
 * bare pointers to its names. OpenClasses lays out the namespaces, and ResolveName makes a class
 * once a script asks for it.
 */
#include "engine/lua/internal/LuaState.h"

#include "engine/core/EngineObject.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"

namespace rt {

// Puts a type into words for error messages. Wrappers are taken off one by one, so a list of
// optional Int32 reads "list of whole number".
std::string TypeText(const Type& type) {
  // Relies on the integer kinds standing side by side in Kind.
  if (type.GetKind() >= Kind::Int8 && type.GetKind() <= Kind::UInt64) return "whole number";
  switch (type.GetKind()) {
    case Kind::Float:
    case Kind::Double:
      return "number";
    case Kind::Ref:
    case Kind::WeakRef:
    case Kind::Optional:
      return TypeText(type.GetContainer().element());
    case Kind::List:
      return "list of " + TypeText(type.GetContainer().element());
    case Kind::Opaque:
      return IsDelegate(type) ? "function" : std::string(type.GetName());
    default:
      return std::string(type.GetName());
  }
}

namespace {

// Whose names are described: those of a class's objects; of the class itself; or the objects' methods as functions of
// the class, which take the object first.
enum class LuaSide { Objects, Class, Methods };

// The exports of the program, by class and by path.
struct Exports {
  // A type may have several export lines, and DescribeClass joins the members of them.
  std::unordered_map<const Type*, std::vector<const LuaExport*>> byType;
  std::map<std::string, const LuaExport*, std::less<>> byPath;
  // The head of the export list when the maps were filled; Get compares it to learn whether they
  // still hold.
  const LuaExport* newest = nullptr;

  // Fills the maps at the first call and again whenever the export list has another head. Filling
  // empties the one shared object first, so a reference from an earlier call then sees the new
  // maps.
  static const Exports& Get() {
    static Exports all;
    if (all.newest == LuaExport::GetFirst()) return all;
    all = Exports();
    all.newest = LuaExport::GetFirst();
    for (const LuaExport* line = all.newest; line; line = line->GetNext()) {
      all.byType[&line->GetType()].push_back(line);
      // The walk starts at the head, so of two lines with the same path the one further down the
      // list stays.
      all.byPath[line->GetPath()] = line;
    }
    return all;
  }
};

// What marks the metatable of a class's table; its value is the type.
const char classKey = 0;

std::string GivenText(lua_State* L, int index) {
  if (lua_type(L, index) != LUA_TUSERDATA) return luaL_typename(L, index);
  return std::string(static_cast<LuaValue*>(lua_touserdata(L, index))->parent->type.GetName());
}

// Throws for what is no longer there. `isForDestroyed` lets the engine's ended objects pass. What is none of those,
// such as a scene, can still be asked what it was.
void CheckAlive(const LuaValue& value, std::string_view member, bool isForDestroyed) {
  // Finalize leaves self null, and a script can still reach such a value, for example from another
  // finalizer of the same collection.
  if (!value.self) throw ObjectDisposedException(std::string(member) + " of a value that was released");
  Object* object = value.object.GetObject();
  if (object && object->IsDestroyed() && !isForDestroyed && Type::Cast(object, EngineObject::StaticType()))
    throw ObjectDisposedException(std::string(member) + " of a destroyed " + std::string(value.parent->type.GetName()));
}

// Reads the arguments from `first` on into boxes. Strict: each of its very kind.
bool ReadArguments(lua_State* L, const LuaName::Call& call, int first, bool isStrict, LuaArguments& to) {
  LuaState& state = LuaState::Of(L);
  for (const Type* wanted : call.parameters) {
    // The number of values already read gives the next place on the stack: with `first` 2 and one
    // value read, that is 3. So `to` must come in empty. After a failure its size is the index of
    // the parameter that did not fit, which Choose hands on to ThrowArguments.
    if (!state.Read(L, first + int(to.Get().size()), *wanted, to, isStrict)) return false;
  }
  return true;
}

// Reads one value for a member or list, by whose name it complains.
Box ReadFor(lua_State* L, int index, const Type& type, std::string_view taker) {
  LuaArguments value;
  if (!LuaState::Of(L).Read(L, index, type, value))
    throw ArgumentException(std::string(taker) + " takes a " + TypeText(type) + ", not a " + GivenText(L, index));
  return std::move(value.Get()[0]);
}

// With a single form the message can name the argument: `first` 2 and `failed` 0 give "bad
// argument #1" and the kind found at stack place 2. With several forms no one argument is to
// blame, so the kinds of what was given are listed and `failed` is not used. A constructor has an
// empty name and goes by that of its class.
[[noreturn]] void ThrowArguments(lua_State* L, const LuaName& name, int first, size_t failed) {
  const std::string called = name.name.empty() ? std::string(name.parent->type.GetName()) : name.name;
  if (name.calls.size() == 1) {
    const Type& wanted = *name.calls[0].parameters[failed];
    throw ArgumentException("bad argument #" + std::to_string(failed + 1) + " to '" + called + "' (" +
                            TypeText(wanted) + " expected, got " + GivenText(L, first + int(failed)) + ")");
  }
  std::string given;
  for (int i = first; i <= lua_gettop(L); ++i) given += (given.empty() ? "" : ", ") + GivenText(L, i);
  throw ArgumentException("no form of '" + called + "' takes (" + given + ")");
}

// Returns the form of a call that its arguments fit best. Nils at the end stand for what is left out, unless a form is
// made for them.
const LuaName::Call& Choose(lua_State* L, const LuaName& name, int first, LuaArguments& arguments) {
  // A lone form is read loosely at once. Arguments beyond its parameters are ignored.
  if (name.calls.size() == 1) {
    if (ReadArguments(L, name.calls[0], first, false, arguments)) return name.calls[0];
    ThrowArguments(L, name, first, arguments.Get().size());
  }
  const int written = lua_gettop(L) - first + 1, most = LuaArguments::kMost;
  int given = written;
  while (given > 0 && lua_isnil(L, first + given - 1)) --given;
  // How many parameters a form may have; the first that fits counts.
  const struct {
    int least, most;
    bool isStrict;
  } fits[] = {{written, written, true}, {given, most, true}, {given, given, false}, {given, most, false}};
  // For f(1, nil), `written` is 2 and `given` is 1. The rounds then try forms with exactly two
  // parameters, strictly; with one or more, strictly; with exactly one, loosely; and with one or
  // more, loosely. So an exact match of kinds wins over a conversion, and within a round the form
  // that was added first wins.
  for (const auto& fit : fits) {
    for (const LuaName::Call& call : name.calls) {
      const int wanted = int(call.parameters.size());
      if (wanted < fit.least || wanted > fit.most) continue;
      if (ReadArguments(L, call, first, fit.isStrict, arguments)) return call;
      // Values left from a form that failed halfway would shift the stack places that
      // ReadArguments works out for the next one.
      arguments.Clear();
    }
  }
  ThrowArguments(L, name, first, 0);
}

// The pointer was put there by PushNames or GetClass, so it holds only while the LuaClass with
// that name lives and its names stay in place.
LuaName& NameOf(lua_State* L) { return *static_cast<LuaName*>(lua_touserdata(L, lua_upvalueindex(1))); }

// obj:Method(...), or Class.Method(obj, ...). Either way the object is the first value on the
// stack and the arguments start at the second.
int CallMethod(lua_State* L) {
  const LuaName& name = NameOf(L);
  LuaValue* value = LuaValue::At(L, 1);
  if (!value) throw ArgumentException("call '" + name.name + "' with ':' on an object, not on a " + GivenText(L, 1));
  LuaArguments arguments;
  const LuaName::Call& call = Choose(L, name, 2, arguments);
  // Comes after the choice because the form decides whether a destroyed object will do: the
  // methods of Object itself still work on one.
  CheckAlive(*value, name.name, call.isForDestroyed);
  void* self;
  // The offset was measured for values of the very class that the name was described for, so it
  // fits these alone. A function taken from elsewhere, as in Class.Method(obj), has to find the
  // owner's part itself: by a cast for an object, or by the exact type for a value that has no
  // object. Null means that the method does not belong to it.
  if (value->parent == name.parent)
    self = static_cast<char*>(value->self) + call.offset;
  else if (value->object.IsNull())
    self = &value->parent->type == call.owner ? value->self : nullptr;
  else
    self = Type::Cast(value->object.GetObject(), *call.owner);
  if (!self) throw ArgumentException("'" + name.name + "' is no method of " + GivenText(L, 1));
  const Box result = call.member->invoke(self, arguments.Get());
  if (!call.member->type) return 0;
  LuaState::Of(L).Push(L, result);
  return 1;
}

// Also runs the operators in a metatable. Lua passes their operands from place 1 on, just as it
// does the arguments of a static function, so both are read alike.
int CallStatic(lua_State* L) {
  LuaArguments arguments;
  const LuaName::Call& call = Choose(L, NameOf(L), 1, arguments);
  const Box result = call.member->invoke(nullptr, arguments.Get());
  if (!call.member->type) return 0;
  LuaState::Of(L).Push(L, result);
  return 1;
}

// A getter goes first, then the value. `self` is null for the names of a class, whose offsets are
// 0.
void PushMember(lua_State* L, const LuaName& name, void* self) {
  LuaState& state = LuaState::Of(L);
  if (name.getter.member)
    return state.Push(L, name.getter.member->invoke(static_cast<char*>(self) + name.getter.offset, {}));
  if (!name.value) return lua_pushnil(L);
  void* owner = static_cast<char*>(self) + name.offset;
  // A value that lies in memory is pushed from its place; one that has no address, because it is
  // worked out, comes through get as a box.
  if (void* place = name.value->AddressIn(owner)) return state.Push(L, *name.type, place);
  state.Push(L, name.value->get(owner));
}

// Writes the third of the values on the stack.
void WriteMember(lua_State* L, const LuaName* name, void* self, std::string_view key) {
  // Drops what the lookups before left on top. Choose counts the arguments from the top of the
  // stack, so with a fourth value there it would see two arguments for a setter instead of one.
  lua_settop(L, 3);
  // A setter goes before the member itself, which is how a value that is read-only by itself can
  // still be written.
  if (name && name->setter) {
    LuaArguments value;
    const LuaName::Call& call = Choose(L, *name->setter, 3, value);
    call.member->invoke(static_cast<char*>(self) + call.offset, value.Get());
    return;
  }
  if (!name || !name->value || name->value->readOnly)
    throw MissingMemberException(std::string(key) + (name ? " cannot be written" : " is no member"));
  name->value->Set(static_cast<char*>(self) + name->offset, ReadFor(L, 3, *name->type, key));
}

// obj.key: the first upvalue has a function for each method and a LuaName for each value.
int IndexValue(lua_State* L) {
  lua_pushvalue(L, 2);
  const int kind = lua_rawget(L, lua_upvalueindex(1));
  // A function, or nil for an unknown name, is the answer as it stands. Methods are therefore
  // handed out even for a destroyed object, and CallMethod does the check.
  if (kind != LUA_TLIGHTUSERDATA) return 1;
  const LuaName& name = *static_cast<LuaName*>(lua_touserdata(L, -1));
  const LuaValue& value = *static_cast<LuaValue*>(lua_touserdata(L, 1));
  CheckAlive(value, name.name, name.getter.isForDestroyed);
  PushMember(L, name, value.self);
  return 1;
}

// Returns null for a method's name as well as for an unknown one, since only values are stored as
// light userdata. What was looked up stays on the stack.
const LuaName* FindWritten(lua_State* L) {
  lua_pushvalue(L, 2);
  if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TLIGHTUSERDATA) return nullptr;
  return static_cast<LuaName*>(lua_touserdata(L, -1));
}

int WriteValue(lua_State* L) {
  const LuaValue& value = *static_cast<LuaValue*>(lua_touserdata(L, 1));
  // The key may be of any kind. luaL_tolstring makes a text of it without changing the key itself,
  // which FindWritten still has to look up.
  const std::string key = luaL_tolstring(L, 2, nullptr);
  CheckAlive(value, key, false);
  WriteMember(L, FindWritten(L), value.self, key);
  return 0;
}

// Lua comes here only for what the class's own table lacks. The functions lie in that table, so
// these are the static values and getters, read afresh each time.
int IndexStatic(lua_State* L) {
  const LuaName* name = FindWritten(L);
  if (!name) return 0;
  PushMember(L, *name, nullptr);
  return 1;
}

// Scripts may add names of their own to a class's table.
int WriteStatic(lua_State* L) {
  if (const LuaName* name = FindWritten(L)) {
    WriteMember(L, name, nullptr, name->name);
  } else {
    // A raw write, because a plain one would call this handler again. From then on the name lies
    // in the table and no longer comes here.
    lua_settop(L, 3);
    lua_rawset(L, 1);
  }
  return 0;
}

int Finalize(lua_State* L) {
  LuaValue& value = *static_cast<LuaValue*>(lua_touserdata(L, 1));
  // Emptied before anything is destroyed, so that a second run does nothing and whoever still
  // reaches the value finds it released.
  void* self = std::exchange(value.self, nullptr);
  if (!self) return 0;
  // Lua frees the userdata's memory without running C++ destructors, so the reference has to be
  // moved out to be dropped here. A value without an object is its own owner and is ended through
  // its type.
  const Ref<Object> object = std::move(value.object);
  if (object.IsNull()) value.parent->type.GetOps().destroy(self);
  return 0;
}

// Gives the type's name and the visible fields in their order, as in "Name(first, second)".
std::string FieldsText(const Type& type, const void* self) {
  std::string text = std::string(type.GetName()) + "(";
  bool isFirst = true;
  for (const Member& member : type.GetOwnMembers()) {
    if (member.kind != MemberKind::Field || member.hidden) continue;
    text += (std::exchange(isFirst, false) ? "" : ", ") + member.Get(self).ToString();
  }
  return text + ")";
}

int ValueToText(lua_State* L) {
  const LuaValue& value = *static_cast<LuaValue*>(lua_touserdata(L, 1));
  std::string text;
  // Must be asked first, for the other ways read through self. It gives a text instead of
  // throwing, so a released value can still be printed.
  if (!value.self)
    text = "released";
  else if (!value.object.IsNull())
    text = value.object.GetObject()->ToString();
  else if (value.parent->type.GetKind() == Kind::Record && !value.parent->type.GetOps().text)
    text = FieldsText(value.parent->type, value.self);
  else
    text = Box(value.parent->type, value.self).ToString();
  lua_pushlstring(L, text.data(), text.size());
  return 1;
}

// Lua asks this only for two userdata that are not the same one, and takes the handler from either
// side. So the other value may be of another type or hold an object, and both make the two
// unequal.
int EqualValues(lua_State* L) {
  const LuaValue* a = LuaValue::At(L, 1);
  const LuaValue* b = LuaValue::At(L, 2);
  const bool isEqual = a && b && a->self && b->self && a->object.IsNull() && b->object.IsNull() &&
                       &a->parent->type == &b->parent->type && a->parent->type.GetOps().equals &&
                       a->parent->type.GetOps().equals(a->self, b->self);
  lua_pushboolean(L, isEqual);
  return 1;
}

// For __call Lua puts the called value itself first, so the arguments start at place 2.
int CallDelegate(lua_State* L) {
  const LuaValue& value = *static_cast<LuaValue*>(lua_touserdata(L, 1));
  CheckAlive(value, "a call", false);
  LuaArguments arguments;
  const LuaName& name = NameOf(L);
  const LuaName::Call& call = Choose(L, name, 2, arguments);
  LuaState::Of(L).Push(L, call.member->invoke(value.self, arguments.Get()));
  return 1;
}

// Returns the list's item whose number, from 0 on, is the second value on the stack.
void* GetItem(lua_State* L, const LuaValue& list) {
  const ContainerOps& ops = list.parent->type.GetContainer();
  const size_t size = ops.size(list.self);
  int isWhole = 0;
  // Takes floats without a fraction too, so 2.0 is item 2. A list of three has the items 0 to 2;
  // 3, -1 and 1.5 throw.
  const lua_Integer index = lua_tointegerx(L, 2, &isWhole);
  if (!isWhole || index < 0 || size_t(index) >= size)
    throw IndexOutOfRangeException("item " + std::string(luaL_tolstring(L, 2, nullptr)) + " of a list of " +
                                   std::to_string(size) + ", whose first is 0");
  return ops.at(list.self, size_t(index));
}

// A map answers its keys first.
int IndexContainer(lua_State* L) {
  const LuaValue& value = *static_cast<LuaValue*>(lua_touserdata(L, 1));
  CheckAlive(value, "an item", false);
  const ContainerOps& ops = value.parent->type.GetContainer();
  LuaState& state = LuaState::Of(L);
  const size_t size = ops.size(value.self);
  // Only maps have keyAt. The key is read strictly and compared with each key in turn, so a lookup
  // takes time in step with the size. A missing key gives nil, unlike a list's index, and a key
  // "Count" hides the number of items.
  if (ops.keyAt) {
    LuaArguments key;
    if (state.Read(L, 2, ops.key(), key, true)) {
      for (size_t i = 0; i < size; ++i) {
        if (!(Box(ops.key(), ops.keyAt(value.self, i)) == key.Get()[0])) continue;
        state.Push(L, ops.element(), ops.at(value.self, i));
        return 1;
      }
    }
  } else if (lua_type(L, 2) == LUA_TNUMBER) {
    state.Push(L, ops.element(), GetItem(L, value));
    return 1;
  }
  // Asks for the kind first, because lua_tostring would turn a number on the stack into a string.
  const std::string_view name = lua_type(L, 2) == LUA_TSTRING ? lua_tostring(L, 2) : "";
  if (name != "Count" && name != "Length") return 0;
  lua_pushinteger(L, lua_Integer(size));
  return 1;
}

// The list is a copy: whoever it came from takes it back as a whole.
int WriteItem(lua_State* L) {
  const LuaValue& list = *static_cast<LuaValue*>(lua_touserdata(L, 1));
  CheckAlive(list, "an item", false);
  // Only items that are there can be written. Writing to list[#list] throws and does not make the
  // list longer.
  void* place = GetItem(L, list);
  const Type& type = list.parent->type.GetContainer().element();
  type.Assign(place, ReadFor(L, 3, type, "the list"));
  return 0;
}

int ContainerLength(lua_State* L) {
  const LuaValue& value = *static_cast<LuaValue*>(lua_touserdata(L, 1));
  CheckAlive(value, "the length", false);
  lua_pushinteger(L, lua_Integer(value.parent->type.GetContainer().size(value.self)));
  return 1;
}

// Keeps its position in its own upvalue and ignores the control value that Lua passes, as a map's
// key tells no position. A list of a and b gives 0, a, then 1, b, then nothing, which ends the
// loop. A released value ends it quietly as well.
int NextItem(lua_State* L) {
  const LuaValue* value = LuaValue::At(L, 1);
  const lua_Integer index = lua_tointeger(L, lua_upvalueindex(1));
  if (!value || !value->self || !value->parent->type.GetContainer().size) return 0;
  const ContainerOps& ops = value->parent->type.GetContainer();
  if (size_t(index) >= ops.size(value->self)) return 0;
  lua_pushinteger(L, index + 1);
  lua_replace(L, lua_upvalueindex(1));
  LuaState& state = LuaState::Of(L);
  if (ops.keyAt)
    state.Push(L, ops.key(), ops.keyAt(value->self, size_t(index)));
  else
    lua_pushinteger(L, index);
  state.Push(L, ops.element(), ops.at(value->self, size_t(index)));
  return 2;
}

// Makes a new iterator for each loop, so loops inside one another over the same container do not
// disturb each other. The container goes along as the value that Lua passes to NextItem.
int ContainerPairs(lua_State* L) {
  lua_settop(L, 1);
  lua_pushinteger(L, 0);
  lua_pushcclosure(L, &Guard<NextItem>, 1);
  lua_pushvalue(L, 1);
  return 2;
}

// Class(...): one of its constructors, or a record with its fields in their order.
int Construct(lua_State* L) {
  // Null where the class has no constructor to offer; then only a record can be made.
  if (LuaName* name = static_cast<LuaName*>(lua_touserdata(L, lua_upvalueindex(1)))) {
    LuaArguments arguments;
    const LuaName::Call& call = Choose(L, *name, 2, arguments);
    LuaState::Of(L).Push(L, call.member->invoke(nullptr, arguments.Get()));
    return 1;
  }
  const Type& type = *static_cast<const Type*>(lua_touserdata(L, lua_upvalueindex(2)));
  if (type.GetKind() != Kind::Record) throw NotSupportedException("scripts make no " + std::string(type.GetName()));
  Box record = Box::Of(type);
  int index = 2;
  // Place 1 is the class itself, so the fields start at 2. With fields x and y, Class(5) sets x
  // and leaves y as Box::Of made it. A hidden field uses up no argument.
  for (const Member& member : type.GetOwnMembers()) {
    if (index > lua_gettop(L)) break;
    if (member.kind != MemberKind::Field || member.hidden) continue;
    member.Set(record.GetData(), ReadFor(L, index++, member.GetType(), member.name));
  }
  LuaState::Of(L).Push(L, record);
  return 1;
}

int RefuseWrite(lua_State* L) { throw NotSupportedException("the values of an enumeration are fixed"); }

// A name that the enumeration lacks is none, as in any table, but hardly meant so.
int MissValue(lua_State* L) {
  const Type& type = *static_cast<const Type*>(lua_touserdata(L, lua_upvalueindex(1)));
  // Puts the place in the script before the message, as the log could not tell it otherwise. The
  // script goes on with nil.
  luaL_where(L, 1);
  LogWarning(std::string(lua_tostring(L, -1)) + std::string(type.GetName()) + " has no " +
             luaL_tolstring(L, 2, nullptr));
  return 0;
}

int ClassToText(lua_State* L) {
  const Type& type = *static_cast<const Type*>(lua_touserdata(L, lua_upvalueindex(1)));
  lua_pushlstring(L, type.GetFullName().data(), type.GetFullName().size());
  return 1;
}

// Callers keep the reference while they add more names, and Lua functions keep its address, so the
// names must not move when their number grows. A new name is empty and counts as no member until
// something fills it.
LuaName& FindOrAdd(LuaClass& parent, std::string_view name) {
  for (LuaName& known : parent.names) {
    if (known.name == name) return known;
  }
  return parent.names.emplace_back(std::string(name), &parent);
}

bool BelongsTo(LuaSide side, const Member& member) {
  const bool isOperator = std::string_view(member.name).starts_with("__");
  switch (member.kind) {
    case MemberKind::Method:
      return side != LuaSide::Class;
    case MemberKind::Field:
    case MemberKind::Property:
      return side == LuaSide::Objects;
    case MemberKind::StaticMethod:
      // An operator such as __add is declared static but has to go into the metatable of the
      // objects, where Lua looks for it.
      return isOperator ? side == LuaSide::Objects : side == LuaSide::Class;
    case MemberKind::StaticField:
    case MemberKind::Constructor:
      return side == LuaSide::Class;
    default:
      return false;
  }
}

void AddMember(LuaClass& parent, const Member& member, const Type& owner, ptrdiff_t offset, LuaSide side) {
  if (!BelongsTo(side, member)) return;
  // Constructors are not inherited: a base's constructor would make a base.
  if (member.kind == MemberKind::Constructor && &owner != &parent.type) return;
  const bool isValue =
      member.kind == MemberKind::Field || member.kind == MemberKind::Property || member.kind == MemberKind::StaticField;
  LuaName& name = FindOrAdd(parent, member.name);
  if (isValue) {
    if (name.value || !name.calls.empty()) return;  // a nearer class has the name
    name.value = &member;
    name.type = &member.GetType();
    name.offset = offset;
    return;
  }
  // A form with more parameters than LuaArguments holds is left out, and so are methods under a
  // name that a value already has.
  if (name.value || member.parameterCount > LuaArguments::kMost) return;
  // The forms of a name must be of one kind, since PushNames picks CallMethod or CallStatic for
  // the whole name by the first of them.
  if (!name.calls.empty() && name.calls[0].member->kind != member.kind) return;
  LuaName::Call call{&member, &owner, offset, {}, &owner == &Object::StaticType()};
  for (size_t i = 0; i < member.parameterCount; ++i) call.parameters.push_back(&member.parameters[i]());
  // Forms with other parameters join as overloads. If a class has Move(int) and its base Move(int)
  // and Move(float), the name ends up with two forms, and Move(int) is that of the class.
  for (const LuaName::Call& known : name.calls) {
    if (known.parameters == call.parameters) return;  // a nearer class overrides it
  }
  name.calls.push_back(std::move(call));
}

// Returns the method SetX where it takes the value alone, else null.
const LuaName* FindSetter(LuaClass& parent, const std::string& property) {
  // The lookup may add an empty name here. It stays harmless, since PushNames and GetLuaNames pass
  // over names without content.
  const LuaName& setter = FindOrAdd(parent, "Set" + property);
  const bool takesOne = std::ranges::any_of(setter.calls, [](const auto& set) { return set.parameters.size() == 1; });
  return takesOne ? &setter : nullptr;
}

// GetX() and SetX(value) stand for the property X where the class has no other X. SetX(value) also writes an x that can
// only be read otherwise.
void AddAccessors(LuaClass& parent) {
  // The number is taken beforehand because the loop adds names itself, and those need no accessors
  // of their own.
  for (size_t i = 0, count = parent.names.size(); i < count; ++i) {
    LuaName& getter = parent.names[i];
    // For a read-only `speed` this looks for SetSpeed.
    if (getter.value && getter.value->readOnly) {
      std::string property = getter.name;
      property[0] = char(std::toupper(property[0]));
      getter.setter = FindSetter(parent, property);
    }
    if (!getter.name.starts_with("Get") || getter.name.size() == 3) continue;
    const std::string property = getter.name.substr(3);
    // Only a form that takes nothing and returns something makes a property: GetName() gives Name,
    // GetItem(int) gives no Item. Without a fitting SetName, Name can only be read.
    for (const LuaName::Call& call : getter.calls) {
      if (!call.parameters.empty() || !call.member->type) continue;
      LuaName& name = FindOrAdd(parent, property);
      if (name.value || name.getter.member || !name.calls.empty()) break;
      name.getter = call;
      name.setter = FindSetter(parent, property);
      break;
    }
  }
}

}  // namespace

// Gathers the members of a type and its ancestors for one side. `self` is a live value on which
// the offsets of the bases are measured; without it they are 0, which suits names that are used
// without an object or through a cast.
static void DescribeClass(LuaClass& parent, LuaSide side, void* self = nullptr, Object* object = nullptr) {
  const Exports& exports = Exports::Get();
  auto add = [&](const Type& owner, void* place) {
    const ptrdiff_t offset = !self ? 0 : static_cast<char*>(place) - static_cast<char*>(self);
    auto lines = exports.byType.find(&owner);
    // A class without an export line adds nothing of its own, though its exported bases still do.
    if (lines == exports.byType.end()) {
      // A record is plain data, and needs no line of its own.
      if (owner.GetKind() != Kind::Record) return;
      for (const Member& member : owner.GetOwnMembers()) {
        if (!member.hidden) AddMember(parent, member, owner, offset, side);
      }
      return;
    }
    for (const LuaExport* line : lines->second) {
      // The line's extra members go first, so they win over the class's own values of the same
      // name.
      for (const Member& member : line->GetMore()) AddMember(parent, member, owner, offset, side);
      for (const Member& member : owner.GetOwnMembers()) {
        if (line->Has(member)) AddMember(parent, member, owner, offset, side);
      }
    }
  };
  bool hasRoot = false;
  for (const Type::Ancestor& ancestor : parent.type.GetAncestors()) {
    hasRoot |= ancestor.type == &Object::StaticType();
    add(*ancestor.type, !self ? nullptr : parent.type.Adjust(self, *ancestor.type));
  }
  // Object comes last, so that its methods give way to those of the nearer classes.
  if (!hasRoot && parent.type.GetKind() == Kind::Object) add(Object::StaticType(), object);
  // Needs the members of the whole ancestry, or a getter could take the name of a value found
  // later. Methods go without, as an object's GetX would otherwise become a value of the class
  // table and be read with no object.
  if (side != LuaSide::Methods) AddAccessors(parent);
}

// Describes a passing LuaClass for each side, so it needs no Lua state. A name that both sides
// have appears twice.
std::vector<std::string> GetLuaNames(const Type& type) {
  std::vector<std::string> names;
  for (LuaSide side : {LuaSide::Class, LuaSide::Objects}) {
    LuaClass parent{type};
    DescribeClass(parent, side);
    for (const LuaName& name : parent.names) {
      if (!name.calls.empty() || name.value || name.getter.member) names.push_back(name.name);
    }
  }
  return names;
}

// Leaves a table on the stack that maps a name to a function for calls, or to the bare LuaName for
// a value. It points into `parent`, so that must outlive the table and gain no forms of another
// kind.
void LuaState::PushNames(lua_State* L, LuaClass& parent) {
  lua_createtable(L, 0, int(parent.names.size()));
  for (LuaName& name : parent.names) {
    if (name.calls.empty() && !name.value && !name.getter.member) continue;
    lua_pushlstring(L, name.name.data(), name.name.size());
    lua_pushlightuserdata(L, &name);
    if (!name.calls.empty())
      lua_pushcclosure(L, name.calls[0].member->kind == MemberKind::Method ? &Guard<CallMethod> : &Guard<CallStatic>,
                       1);
    lua_rawset(L, -3);
  }
}

// The table must lie right below the upvalues, which are taken off the stack.
static void SetFunction(lua_State* L, const char* name, lua_CFunction function, int upvalues = 0) {
  lua_pushcclosure(L, function, upvalues);
  lua_setfield(L, -2, name);
}

// Builds the metatable for the values of a type once. `self` and `object` count only at that first
// call, where they serve to measure the offsets; the result is used for later values of the same
// type.
LuaClass& LuaState::GetClass(lua_State* L, const Type& type, void* self, Object* object) {
  std::unique_ptr<LuaClass>& known = _classes[&type];
  if (known) return *known;
  luaL_checkstack(L, 10, nullptr);
  auto made = std::make_unique<LuaClass>(type);
  lua_newtable(L);
  SetFunction(L, "__gc", &Guard<Finalize>);
  SetFunction(L, "__tostring", &Guard<ValueToText>);
  // Makes getmetatable in a script return false and setmetatable fail, so scripts cannot take the
  // handlers out or replace them.
  lua_pushboolean(L, false);
  lua_setfield(L, -2, "__metatable");
  lua_pushlstring(L, type.GetFullName().data(), type.GetFullName().size());
  lua_setfield(L, -2, "__name");
  if (type.GetKind() == Kind::List || type.GetKind() == Kind::Map) {
    SetFunction(L, "__index", &Guard<IndexContainer>);
    SetFunction(L, "__len", &Guard<ContainerLength>);
    SetFunction(L, "__pairs", &Guard<ContainerPairs>);
    if (type.GetKind() == Kind::List) {
      SetFunction(L, "__ipairs", &Guard<ContainerPairs>);
      SetFunction(L, "__newindex", &Guard<WriteItem>);
    }
  } else {
    DescribeClass(*made, LuaSide::Objects, self, object);
    PushNames(L, *made);
    // Both handlers need the table of names. The copy goes to __newindex, and the first one is
    // used up by __index below.
    lua_pushvalue(L, -1);
    lua_pushcclosure(L, &Guard<WriteValue>, 1);
    lua_setfield(L, -3, "__newindex");
    SetFunction(L, "__index", &Guard<IndexValue>, 1);
    // Lua looks for operators in the metatable itself and not through __index, so they have to be
    // put there by name.
    for (LuaName& name : made->names) {
      if (!name.name.starts_with("__")) continue;
      lua_pushlightuserdata(L, &name);
      SetFunction(L, name.name.c_str(), &Guard<CallStatic>, 1);
    }
  }
  // Objects do without, so Lua compares them by identity.
  if (!object) SetFunction(L, "__eq", &Guard<EqualValues>);
  if (IsDelegate(type)) {
    // The call is a delegate's first member. It has to be the name added last, because the next
    // line takes it from the end.
    AddMember(*made, type.GetOwnMembers()[0], type, 0, LuaSide::Objects);
    lua_pushlightuserdata(L, &made->names.back());
    SetFunction(L, "__call", &Guard<CallDelegate>, 1);
  }
  made->metatable = luaL_ref(L, LUA_REGISTRYINDEX);
  known = std::move(made);
  return *known;
}

// Tells a class's table by the entry that PushClass leaves in its metatable. The key is an
// address, so no name in a script can clash with it. Gives null for everything else.
const Type* LuaState::ReadClass(lua_State* L, int index) {
  if (lua_type(L, index) != LUA_TTABLE || !lua_getmetatable(L, index)) return nullptr;
  lua_rawgetp(L, -1, &classKey);
  const auto* type = static_cast<const Type*>(lua_touserdata(L, -1));
  lua_pop(L, 2);
  return type;
}

void LuaState::PushClass(lua_State* L, const Type& type) {
  std::unique_ptr<LuaClass>& known = _statics[&type];
  if (known) {
    lua_rawgeti(L, LUA_REGISTRYINDEX, known->metatable);
    return;
  }
  luaL_checkstack(L, 10, nullptr);
  auto made = std::make_unique<LuaClass>(type);
  if (type.GetKind() != Kind::Enum) {
    // Static members go first: where a static function and a method share a name, the static one
    // keeps it.
    DescribeClass(*made, LuaSide::Class);
    DescribeClass(*made, LuaSide::Methods);
  }
  PushNames(L, *made);
  lua_newtable(L);  // the metatable
  lua_pushlightuserdata(L, const_cast<Type*>(&type));
  lua_rawsetp(L, -2, &classKey);
  lua_pushboolean(L, false);
  lua_setfield(L, -2, "__metatable");
  lua_pushlightuserdata(L, const_cast<Type*>(&type));
  SetFunction(L, "__tostring", &Guard<ClassToText>, 1);
  if (type.GetKind() == Kind::Enum) {
    // The values lie in a table behind __index and not in the enumeration's own. So a write to an
    // existing name also reaches RefuseWrite, and a read that finds nothing goes on to MissValue.
    lua_newtable(L);
    for (const EnumValue& value : type.GetValues()) {
      lua_pushinteger(L, value.value);
      lua_setfield(L, -2, value.name);
    }
    lua_newtable(L);
    lua_pushlightuserdata(L, const_cast<Type*>(&type));
    SetFunction(L, "__index", &Guard<MissValue>, 1);
    lua_setmetatable(L, -2);
    lua_setfield(L, -2, "__index");
    SetFunction(L, "__newindex", &Guard<RefuseWrite>);
  } else {
    lua_pushvalue(L, -2);
    SetFunction(L, "__index", &Guard<IndexStatic>, 1);
    lua_pushvalue(L, -2);
    SetFunction(L, "__newindex", &Guard<WriteStatic>, 1);
    LuaName* constructor = nullptr;
    for (LuaName& name : made->names) {
      if (name.name.empty()) constructor = &name;
    }
    lua_pushlightuserdata(L, constructor);
    lua_pushlightuserdata(L, const_cast<Type*>(&type));
    SetFunction(L, "__call", &Guard<Construct>, 2);
  }
  lua_newtable(L);  // the class: its functions, and the classes inside it
  for (LuaName& name : made->names) {
    // Values are left out, since a copy here would hide IndexStatic and grow stale.
    if (name.calls.empty() || name.name.empty()) continue;
    lua_getfield(L, -3, name.name.c_str());
    lua_setfield(L, -2, name.name.c_str());
  }
  const Exports& exports = Exports::Get();
  if (auto lines = exports.byType.find(&type); lines != exports.byType.end()) {
    const std::string inside = lines->second[0]->GetPath() + ".";
    // The paths are sorted, so those inside the class stand together. For Game.Unit the walk takes
    // Game.Unit.Part and passes over Game.Unit.Part.Edge, which is added when Part itself is
    // pushed.
    for (auto each = exports.byPath.lower_bound(inside);
         each != exports.byPath.end() && each->first.starts_with(inside); ++each) {
      if (each->first.find('.', inside.size()) != std::string::npos) continue;
      PushClass(L, each->second->GetType());
      lua_setfield(L, -2, each->first.c_str() + inside.size());
    }
  }
  // The metatable is set only now, after the table is filled; earlier, the writes above would have
  // run into WriteStatic or RefuseWrite. The table of names goes too, and only the class stays on
  // the stack.
  lua_rotate(L, -2, 1);
  lua_setmetatable(L, -2);
  lua_remove(L, -2);
  lua_pushvalue(L, -1);
  made->metatable = luaL_ref(L, LUA_REGISTRYINDEX);
  _statics[&type] = std::move(made);
}

// A namespace's table is filled with its classes as scripts ask for them.
int LuaState::ResolveName(lua_State* L) {
  if (lua_type(L, 2) != LUA_TSTRING) return 0;
  const Exports& exports = Exports::Get();
  // The upvalue is the namespace with its dot: "Game." and "Unit" give "Game.Unit".
  auto found = exports.byPath.find(std::string(lua_tostring(L, lua_upvalueindex(1))) + lua_tostring(L, 2));
  if (found == exports.byPath.end()) return 0;
  Of(L).PushClass(L, found->second->GetType());
  lua_pushvalue(L, 2);
  lua_pushvalue(L, -2);
  // Stored raw, so the next read finds the class in the table and does not come here.
  lua_rawset(L, 1);
  return 1;
}

// Makes the tables of the namespaces but none of the classes. For Game.Ui.Button it makes Game
// and, inside it, Ui, which resolve their names with the prefixes "Game." and "Game.Ui.".
void LuaState::OpenClasses() {
  lua_State* L = _lua;
  const Exports& exports = Exports::Get();
  for (const auto& [path, line] : exports.byPath) {
    lua_pushglobaltable(L);
    for (size_t start = 0, dot; (dot = path.find('.', start)) != std::string::npos; start = dot + 1) {
      // A plain table under that name would hide the class, whose own table gets its inner classes
      // from PushClass.
      if (exports.byPath.contains(path.substr(0, dot))) break;  // inside another class
      lua_pushlstring(L, path.data() + start, dot - start);
      // A table that an earlier path made is used again; anything else under the name is replaced.
      if (lua_rawget(L, -2) != LUA_TTABLE) {
        lua_pop(L, 1);
        lua_newtable(L);
        lua_newtable(L);
        lua_pushlstring(L, path.data(), dot + 1);
        SetFunction(L, "__index", &Guard<ResolveName>, 1);
        lua_pushboolean(L, false);
        lua_setfield(L, -2, "__metatable");
        lua_setmetatable(L, -2);
        lua_pushlstring(L, path.data() + start, dot - start);
        lua_pushvalue(L, -2);
        lua_rawset(L, -4);
      }
      // Drops the outer table, so that one table is on the stack at each step and the single pop
      // after the loop is enough.
      lua_remove(L, -2);
    }
    lua_pop(L, 1);
  }
}

}  // namespace rt
