/*
 * Turns Lua values into JSON text and back, through two C functions and a null marker in the table
 * that OpenJson leaves on the stack. Writer walks the value on top of the Lua stack and hands its
 * parts to a JsonWriter. Reader moves one pointer through the text and leaves each finished value
 * on the stack, where the enclosing table takes it in. Both recurse, counting the depth and asking
 * for stack room at each table. What they throw reaches the script as a Lua error by way of Guard.
 */
#include <charconv>
#include <cmath>

#include "engine/core/text/Text.h"
#include "engine/lua/internal/LuaState.h"
#include "engine/text/JsonWriter.h"

// The module "cjson": encode(value), decode(text) and null, which stands for JSON's null inside tables.
namespace rt {
namespace {

// Bounds the recursion both ways. It is also what stops a table that contains itself, since no
// record is kept of tables already visited.
constexpr int kDeepest = 1000;

// A table is an array when all its keys are whole numbers from 1 on; gaps become null. One that is mostly gaps is
// refused, since it would fill the memory.
constexpr lua_Integer kSmallArray = 10;
// Whole division in GetArrayLength: with 11 as the highest key, 11 / 2 = 5, so five items pass and
// four are refused. Up to key 10 gaps do not matter; a lone key 10 gives nine nulls and its value.
constexpr lua_Integer kLargestSpread = 2;

class Writer {
 public:
  Writer(lua_State* L, JsonWriter& out) : _lua(L), _out(out) {}

  // Writes the value on top of the stack.
  void Write(int depth) {
    switch (lua_type(_lua, -1)) {
      case LUA_TSTRING:
        return WriteText();
      case LUA_TNUMBER:
        return WriteNumber();
      case LUA_TBOOLEAN:
        _out.Raw(lua_toboolean(_lua, -1) ? "true" : "false");
        return;
      case LUA_TNIL:
        _out.Raw("null");
        return;
      case LUA_TTABLE:
        return WriteTable(depth + 1);
      case LUA_TLIGHTUSERDATA:
        // The module's null is a light userdata with a null pointer. Other pointers fall through
        // and are refused.
        if (!lua_touserdata(_lua, -1)) {
          _out.Raw("null");
          return;
        }
        [[fallthrough]];
      default:
        throw NotSupportedException(std::string("JSON has no form for a ") + luaL_typename(_lua, -1));
    }
  }

 private:
  void WriteTable(int depth) {
    if (depth > kDeepest) throw NotSupportedException("tables nested too deeply for JSON, or within themselves");
    // A level holds up to three slots: a key, its value and a copy of the key. Lua does not grow
    // the stack for C code by itself.
    if (!lua_checkstack(_lua, 4)) throw StackOverflowException("no room on Lua's stack");
    // An empty table has length 0 and is written as {}, so a decoded [] does not come back as [].
    const lua_Integer length = GetArrayLength();
    if (length > 0) {
      for (lua_Integer i = 1; i <= length; ++i) {
        _out.Raw(i == 1 ? '[' : ',');
        lua_rawgeti(_lua, -1, i);
        Write(depth);
        lua_pop(_lua, 1);
      }
      _out.Raw(']');
      return;
    }
    _out.Raw('{');
    bool isFirst = true;
    for (lua_pushnil(_lua); lua_next(_lua, -2); lua_pop(_lua, 1)) {
      if (!std::exchange(isFirst, false)) _out.Raw(',');
      // The value lies on top now, but WriteText and WriteNumber read the top, so they get a copy
      // of the key. The original stays below for lua_next to go on from.
      lua_pushvalue(_lua, -2);
      const int kind = lua_type(_lua, -1);
      if (kind == LUA_TSTRING) {
        WriteText();
      } else if (kind == LUA_TNUMBER) {
        _out.Raw('"');
        WriteNumber();
        _out.Raw('"');
      } else {
        throw NotSupportedException(std::string("JSON has no form for a key that is a ") + luaL_typename(_lua, -1));
      }
      lua_pop(_lua, 1);
      _out.Raw(':');
      Write(depth);
    }
    _out.Raw('}');
  }

  // 0 for what is no array, and for an empty table.
  lua_Integer GetArrayLength() {
    lua_Integer longest = 0, count = 0;
    for (lua_pushnil(_lua); lua_next(_lua, -2); lua_pop(_lua, 1)) {
      // A text key such as "1", a fraction or any other kind counts as 0, so a single one makes
      // the whole table an object.
      const lua_Integer key = lua_isinteger(_lua, -2) ? lua_tointeger(_lua, -2) : 0;
      if (key < 1) {
        lua_pop(_lua, 2);
        return 0;
      }
      longest = std::max(longest, key);
      ++count;
    }
    if (longest > kSmallArray && longest / kLargestSpread > count)
      throw NotSupportedException("an array with too many gaps for JSON");
    return longest;
  }

  void WriteNumber() {
    if (lua_isinteger(_lua, -1)) return _out.Integer(lua_tointeger(_lua, -1));
    const double number = lua_tonumber(_lua, -1);
    if (!std::isfinite(number)) throw NotSupportedException("JSON has no form for infinite numbers and NaN");
    char text[32];
    // to_chars gives the shortest digits that read back as the same number. A float 3.0 becomes 3
    // and is decoded as an integer.
    _out.Raw({text, std::to_chars(text, text + sizeof text, number).ptr});
  }

  void WriteText() {
    size_t size = 0;
    const char* text = lua_tolstring(_lua, -1, &size);
    _out.Text({text, size});
  }

  lua_State* _lua;
  JsonWriter& _out;
};

// Keeps pointers into the text, which must outlive it. Read leaves exactly one more value on the
// stack when it returns; the building of tables relies on that.
class Reader {
 public:
  Reader(lua_State* L, std::string_view text) : _lua(L), _start(text.data()), _at(_start), _end(_start + text.size()) {}

  void ReadAll() {
    Read(0);
    // Without this check, whatever follows the first value, as in "1 2", would be ignored.
    SkipBlanks();
    if (_at != _end) Fail("the end");
  }

 private:
  [[noreturn]] void Fail(const char* expected) const {
    throw FormatException("JSON: " + std::string(expected) + " expected at character " +
                          std::to_string(_at - _start + 1));
  }
  void SkipBlanks() {
    while (_at < _end && (*_at == ' ' || *_at == '\n' || *_at == '\t' || *_at == '\r')) ++_at;
  }
  bool Skip(char c) {
    SkipBlanks();
    if (_at == _end || *_at != c) return false;
    ++_at;
    return true;
  }
  bool SkipWord(std::string_view word) {
    if (!std::string_view(_at, size_t(_end - _at)).starts_with(word)) return false;
    _at += word.size();
    return true;
  }

  void Read(int depth) {
    SkipBlanks();
    if (_at == _end) Fail("a value");
    switch (*_at) {
      case '"':
        ++_at;
        return ReadText();
      case '{':
        ++_at;
        return ReadObject(depth + 1);
      case '[':
        ++_at;
        return ReadArray(depth + 1);
      case 't':
        if (!SkipWord("true")) Fail("a value");
        return lua_pushboolean(_lua, true);
      case 'f':
        if (!SkipWord("false")) Fail("a value");
        return lua_pushboolean(_lua, false);
      case 'n':
        if (!SkipWord("null")) Fail("a value");
        // A nil would drop the name from its table or leave a hole in the array.
        return lua_pushlightuserdata(_lua, nullptr);
      default:
        return ReadNumber();
    }
  }

  void Enter(int depth) {
    if (depth > kDeepest) throw FormatException("JSON nested too deeply");
    if (!lua_checkstack(_lua, 4)) throw StackOverflowException("no room on Lua's stack");
    lua_newtable(_lua);
  }

  void ReadObject(int depth) {
    Enter(depth);
    if (Skip('}')) return;
    do {
      if (!Skip('"')) Fail("a name");
      ReadText();
      if (!Skip(':')) Fail("':'");
      Read(depth);
      // Takes name and value off, so the table is on top again. Of a name that comes twice, the
      // last value stays.
      lua_rawset(_lua, -3);
    } while (Skip(','));
    if (!Skip('}')) Fail("',' or '}'");
  }

  void ReadArray(int depth) {
    Enter(depth);
    if (Skip(']')) return;
    lua_Integer index = 0;
    do {
      // After a comma a value must follow: in [1,] the bracket gets to ReadNumber, which finds no
      // digit and fails.
      Read(depth);
      lua_rawseti(_lua, -2, ++index);
    } while (Skip(','));
    if (!Skip(']')) Fail("',' or ']'");
  }

  // Without point or exponent the result is an integer if 64 bits can hold it. The loop sums up to
  // 18 digits, which cannot overflow; longer ones go to from_chars. 9223372036854775807 still fits
  // there, while 9223372036854775808 does not and is read as a float.
  void ReadNumber() {
    const char* const start = _at;
    const char* at = _at;
    if (at < _end && *at == '-') ++at;
    const char* const digits = at;
    int64_t whole = 0;
    while (at < _end && *at >= '0' && *at <= '9') whole = at - digits < 18 ? whole * 10 + (*at - '0') : 0, ++at;
    // Refuses a lone minus and leading zeros as in 01, and keeps words like inf, which from_chars
    // would accept, from getting that far.
    if (at == digits || (*digits == '0' && at - digits > 1)) Fail("a value");
    if (at == _end || (*at != '.' && *at != 'e' && *at != 'E')) {
      if (at - digits < 19) {
        _at = at;
        return lua_pushinteger(_lua, *start == '-' ? -whole : whole);
      }
      if (std::from_chars(start, at, whole).ec == std::errc()) {
        _at = at;
        return lua_pushinteger(_lua, whole);
      }
    }
    double number = 0;
    const auto [end, error] = std::from_chars(start, _end, number);
    if (error != std::errc() || end[-1] == '.') Fail("a number in range");
    _at = end;
    lua_pushnumber(_lua, number);
  }

  // Behind the opening quote. Texts that were written by hand have line breaks and tabs in them.
  void ReadText() {
    // A text without escapes is pushed straight from the input; _text is filled only when a
    // backslash or the end of the input comes first.
    const char* plain = _at;
    while (_at < _end && *_at != '"' && *_at != '\\') ++_at;
    if (_at < _end && *_at == '"') {
      lua_pushlstring(_lua, plain, size_t(_at - plain));
      ++_at;
      return;
    }
    _text.assign(plain, size_t(_at - plain));
    for (;;) {
      if (_at == _end) Fail("'\"'");
      if (*_at == '"') break;
      if (*_at == '\\') {
        ++_at;
        ReadEscape();
        continue;
      }
      plain = _at;
      while (_at < _end && *_at != '"' && *_at != '\\') ++_at;
      _text.append(plain, size_t(_at - plain));
    }
    ++_at;
    lua_pushlstring(_lua, _text.data(), _text.size());
  }

  void ReadEscape() {
    static constexpr std::string_view names = "\"\\/bfnrt";
    static constexpr char values[] = "\"\\/\b\f\n\r\t";
    if (_at < _end && *_at == 'u') {
      uint16_t unit = 0;
      // The u and its digits are five characters. from_chars reports no error when it stops early,
      // as behind the 2 in 12g4, so the place where it stopped is compared.
      if (_end - _at < 5 || std::from_chars(_at + 1, _at + 5, unit, 16).ptr != _at + 5) Fail("four digits");
      _at += 5;
      return AppendUnit(_text, char16_t(unit));
    }
    const size_t place = _at < _end ? names.find(*_at) : std::string_view::npos;
    if (place == std::string_view::npos) Fail("an escape");
    _text += values[place];
    ++_at;
  }

  lua_State* _lua;
  const char* _start;
  const char* _at;
  const char* _end;
  std::string _text;
};

int Encode(lua_State* L) {
  if (lua_gettop(L) != 1) throw ArgumentException("encode takes one value");
  JsonWriter out;
  Writer(L, out).Write(0);
  lua_pushlstring(L, out.GetText().data(), out.GetText().size());
  return 1;
}

int Decode(lua_State* L) {
  size_t size = 0;
  // Numbers are refused, though lua_tolstring would convert them. The text stays at index 1 while
  // it is read, so Lua cannot free it meanwhile.
  const char* text = lua_type(L, 1) == LUA_TSTRING ? lua_tolstring(L, 1, &size) : nullptr;
  if (!text) throw ArgumentException("decode takes a text");
  Reader(L, {text, size}).ReadAll();
  return 1;
}

}  // namespace

int OpenJson(lua_State* L) {
  lua_newtable(L);
  lua_pushcfunction(L, &Guard<Encode>);
  lua_setfield(L, -2, "encode");
  lua_pushcfunction(L, &Guard<Decode>);
  lua_setfield(L, -2, "decode");
  lua_pushlightuserdata(L, nullptr);
  lua_setfield(L, -2, "null");
  return 1;
}

}  // namespace rt
