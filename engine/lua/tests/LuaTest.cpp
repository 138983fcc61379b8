/*
 * Checks the bridge between C++ and Lua with a few small classes made for the purpose: calls and
 * overloads, fields, events and delegates, errors, module loading, lifetimes and JSON. The classes
 * are described by the RT_ macros and then opened to scripts by the RT_LUA ones. Most tests run a
 * script through the fixture and compare its results, or the first line of its error, as text.
 * Toy::best is static and shared by all tests, so it has to be emptied after use.
 */
#include <gtest/gtest.h>

#include "engine/core/EngineObject.h"
#include "engine/core/TypeRef.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/lua/LuaExport.h"
#include "engine/math/Vector.h"
#include "tests/support/LogCapture.h"

namespace shop {

// The values leave a gap: a script may pass 1 for Small, but 3 names no size and is refused.
enum class Size { Small = 1, Large = 4 };
RT_ENUM(Size, Small, Large)
enum class Shelf { Low = 1, Middle, High, Top };
// Without gaps the valid numbers run from 1 to 4, which makes 5 the first one past the end.
RT_ENUM(Shelf, Low, Middle, High, Top)

struct Price {
  RT_RECORD(Price)
  float amount = 0;
  // The default shows that a script which changes amount and writes the record back leaves the
  // other field as it was.
  std::string coin = "penny";
};

class Toy : public rt::EngineObject {
  RT_OBJECT(Toy)
  explicit Toy(std::string name = "toy") { SetName(name); }

  rt::Event<int> onSold;
  // Being static, this event outlives any environment, so functions that scripts add to it must be
  // let go of when removed.
  static inline rt::Event<> opened;
  rt::Action<std::string> onPraise;
  std::vector<int> marks = {3, 1, 2};
  rt::OrderedMap<std::string, float> weights;
  Price price;
  rt::Vector3 place;
  rt::WeakRef<Toy> neighbour;
  static inline int made = 0;

  int GetStock() const { return stock; }
  void SetStock(int value) { stock = value; }
  std::string GetLabel() const { return label; }
  void SetLabel(const std::string& text) { label = text; }
  // Together with the text form this gives Label two setters, and the type of the assigned value
  // decides: 3 becomes "no. 3", while 'new' is kept as it is.
  void SetLabel(int number) { label = "no. " + std::to_string(number); }
  std::string Describe(int times) const { return GetName() + "*" + std::to_string(times); }
  std::string Describe(const std::string& text) const { return GetName() + " " + text; }
  std::string Paint(Size size, const std::string& colour = "red") const { return rt::EnumName(size) + " " + colour; }
  void Put(Shelf) {}
  void Sell(int count) { onSold.Raise(count); }
  int Ask(rt::Delegate<int(rt::Ref<Toy>, int)> question) { return question(this, 5); }
  // The comma expression calls the delegate, drops what it gives and yields "praised"; an empty
  // delegate is not called at all.
  std::string Praise() { return onPraise ? (onPraise("good"), "praised") : "silent"; }
  void Fail() { throw rt::InvalidOperationException("out of glue"); }
  std::string NameOf(rt::TypeRef type) const { return type.Get() ? std::string(type.Get()->GetName()) : "none"; }
  rt::Ref<Toy> Self() { return this; }
  std::vector<uint8_t> Reverse(std::vector<uint8_t> bytes) const { return {bytes.rbegin(), bytes.rend()}; }
  int Sum(std::vector<int> numbers) const { return std::accumulate(numbers.begin(), numbers.end(), 0); }
  rt::Box Echo(rt::Box any) const { return any; }
  static rt::Ref<Toy> GetInstance() { return best; }
  // Keeps a toy alive across environments, so a test that fills it would leak the toy into the
  // next one if nobody cleared it.
  static inline rt::Ref<Toy> best;
  std::string label;
  int stock = 7;
  int secret = 1;
};
class Car : public Toy {
  RT_OBJECT(Car)
  int wheels = 4;
};

RT_CLASS(Price, RT_FIELD(amount), RT_FIELD(coin));
// GetLabel, SetLabel and GetInstance are listed as plain methods, yet scripts also reach them as
// Label and Instance. A default argument is no part of a C++ method's type, so RT_CALL adds the
// form of Paint that takes the size alone. The hidden field reads as nil in a script.
RT_CLASS(Toy, RT_BASES(rt::EngineObject), RT_CONSTRUCTOR(std::string), RT_FIELD(marks), RT_FIELD(weights),
         RT_FIELD(price), RT_FIELD(place), RT_FIELD(neighbour), RT_FIELD(onPraise), RT_STATIC_FIELD(made),
         RT_PROPERTY(Stock), RT_METHOD(GetLabel), RT_OVERLOAD(SetLabel, void (Self::*)(const std::string&)),
         RT_OVERLOAD(SetLabel, void (Self::*)(int)), RT_OVERLOAD(Describe, std::string (Self::*)(int) const),
         RT_OVERLOAD(Describe, std::string (Self::*)(const std::string&) const), RT_METHOD(Paint), RT_METHOD(Put),
         RT_CALL(Paint, Size), RT_METHOD(Sell), RT_METHOD(Ask), RT_METHOD(Praise), RT_METHOD(Fail), RT_METHOD(NameOf),
         RT_METHOD(Self), RT_METHOD(Reverse), RT_METHOD(Sum), RT_METHOD(Echo), RT_METHOD(GetInstance),
         RT_FIELD(secret).Hidden());
RT_CLASS(Car, RT_BASES(Toy), RT_CONSTRUCTOR(), RT_FIELD(wheels));

}  // namespace shop

// With the starting stock of 7, Twice(4) gives 7 + 2 * 4 = 15. It is declared for Toy but works on
// a Car too.
RT_LUA(shop::Toy, RT_LUA_EVENT(onSold), RT_LUA_STATIC_EVENT(opened),
       RT_EXTENSION(Twice, [](Self& self, int n) { return self.stock + 2 * n; }));
// Names one field and a constructor, yet a Car in a script still has what it inherits from Toy,
// such as Describe.
RT_LUA_ONLY(shop::Car, "wheels", RT_CONSTRUCTOR());
RT_LUA(shop::Price);
RT_LUA_ENUM(shop::Size);

namespace {

class Lua : public testing::Test {
 protected:
  // The environment goes first, while the shared toy it may refer to still exists.
  ~Lua() override {
    lua->Dispose();
    shop::Toy::best = nullptr;
  }
  // What the script returns, as text.
  std::string Run(std::string_view text) {
    std::string line;
    // The chunk name is what error messages quote as "shop.lua:1". A separator is added once the
    // line holds text, so leading nils vanish altogether, while a nil after text leaves a trailing
    // space, as in "1.5 1 ".
    for (const rt::Box& result : lua->DoString(text, "shop.lua")) line += (line.empty() ? "" : " ") + result.ToString();
    return line;
  }
  // The message is cut at its first line break, so what follows can't disturb a comparison.
  // Exceptions other than LuaException pass through to the test.
  std::string ErrorOf(std::string_view text) {
    try {
      Run(text);
    } catch (const rt::LuaException& error) {
      return error.GetMessage().substr(0, error.GetMessage().find('\n'));
    }
    return "no error";
  }

  rt::Ref<rt::LuaEnvironment> lua = rt::New<rt::LuaEnvironment>();
};

TEST_F(Lua, ScriptsUseAClassAsItIsDescribed) {
  shop::Toy::best = rt::New<shop::Toy>("bear");
  // Lists keep C++ indices, from 0, in scripts: pairs over {5, 6} sums 0 * 5 + 1 * 6 = 6. A plain
  // Lua table still counts from 1 and ipairs stops at its first nil, so {7, nil, 8} adds just
  // "17". A nil argument takes the default where there is one, so Paint(1, nil) is red, and
  // otherwise stands for empty text, so Describe(nil) ends in a space.
  const std::pair<const char*, const char*> cases[] = {
      {"local t = shop.Toy('cat'); t.Stock = t.Stock + 1; return t.Stock, t:Describe(2), t:Describe('sits')",
       "8 cat*2 cat sits"},
      {"local t = shop.Toy('x'); return t:Paint(shop.Size.Large), t:Paint(1, 'blue')", "Large red Small blue"},
      {"local t = shop.Toy('x'); t.Label = nil; return t:Paint(1, nil) .. t.Label .. t:Describe(nil)", "Small redx "},
      {"return shop.Toy.Instance == shop.Toy.GetInstance(), shop.Toy.Instance:Self() == shop.Toy.Instance",
       "True True"},
      {"local t = shop.Toy('x'); t.Label = 'new'; local l = t.Label; t.Label = 3; return l, t.Label", "new no. 3"},
      {"shop.Toy.made = 9; return shop.Toy.made", "9"},
      {"local c = shop.Car(); c.wheels = 3; return c.wheels, c:Describe(1), c:Twice(4)", "3 toy*1 15"},
      {"local t = shop.Toy.Instance; return t:NameOf(shop.Car), t:NameOf(nil), t.secret", "Car none "},
      {"local m = shop.Toy.Instance.marks; return #m, m[0], m.Count, m[2]", "3 3 3 2"},
      {"local t = shop.Toy.Instance; local m = t.marks; m[1] = 8; t.marks = m; return t.marks[0] .. t.marks[1]", "38"},
      {"local t = shop.Toy.Instance; t.marks = {5, 6}; local s = 0; for i, v in pairs(t.marks) do s = s + i * v end; "
       "return s",
       "6"},
      {"local s = ''; for i, v in ipairs(shop.Toy.Instance.marks) do s = s .. i .. v end; "
       "for i, v in ipairs({7, nil, 8}) do s = s .. i .. v end; return s",
       "051617"},
      {"local t = shop.Toy.Instance; t.weights = {arm = 1.5}; return t.weights.arm, t.weights.Count, t.weights.leg",
       "1.5 1 "},
      {"local t = shop.Toy.Instance; local p = t.price; p.amount = 2; t.price = p; return t.price.amount, t.price.coin",
       "2 penny"},
      {"local v = rt.Vector3(1, 2, 3); shop.Toy.Instance.place = v; return shop.Toy.Instance.place == v, tostring(v)",
       "True Vector3(1, 2, 3)"},
      {"return shop.Toy.Instance:Reverse('abc') , shop.Toy.Instance:Sum({1, 2, 3})", "cba 6"},
      {"local t = {}; return shop.Toy.Instance:Echo(t) == t, shop.Toy.Instance:Echo(2.5), "
       "shop.Toy.Instance:Echo(print) == print",
       "True 2.5 True"},
  };
  // The cases share one environment and one bear, so their order matters: the list set to {5, 6}
  // in one case is what the ipairs case reads later. An exception becomes the compared text, so
  // one failing script doesn't keep the rest from running.
  for (const auto& [script, expected] : cases) {
    std::string got;
    try {
      got = Run(script);
    } catch (const rt::Exception& error) {
      got = error.GetMessage();
    }
    EXPECT_EQ(got, expected) << script;
  }
}

TEST_F(Lua, FunctionsStandBehindEventsAndDelegates) {
  auto toy = rt::New<shop::Toy>("bear");
  lua->GetGlobals()->Set("toy", toy);
  Run("sold = 0; function add(n) sold = sold + n end; toy.onSold:Add(add); toy:Sell(3)");
  // Remove has to recognise the same Lua function that Add was given; otherwise the second sale
  // would bring the sum to 6.
  EXPECT_EQ(Run("toy.onSold:Remove(add); toy:Sell(3); return sold"), "3");
  // Ask hands over the toy itself and 5, so the function returns 7 * 5 = 35 through the C++
  // delegate.
  EXPECT_EQ(Run("return toy:Ask(function(t, n) return t.Stock * n end)"), "35");
  // Reading an empty delegate gives nil, which Run shows as the trailing space.
  EXPECT_EQ(Run("return toy:Praise(), toy.onPraise"), "silent ");
  EXPECT_EQ(Run("toy.onPraise = function(w) heard = w end; return toy:Praise(), heard"), "praised good");
  EXPECT_EQ(Run("toy.onPraise = nil; return toy:Praise()"), "silent");

  // C++ reads a function as any delegate; what is absent is a null one.
  auto half = lua->GetGlobals()->Get<rt::Delegate<float(int)>>("half");
  EXPECT_FALSE(half);
  Run("function half(n) return n / 2 end");
  EXPECT_EQ(lua->GetGlobals()->Get<rt::Delegate<float(int)>>("half")(3), 1.5f);
  // A value of the wrong type throws, whereas the absent function above simply came back as a null
  // delegate.
  EXPECT_THROW(lua->GetGlobals()->Get<int>("half"), rt::InvalidCastException);
}

TEST_F(Lua, WhatAScriptGetsWrongIsAnErrorWithItsLine) {
  auto toy = rt::New<shop::Toy>("bear");
  lua->GetGlobals()->Set("toy", toy);
  auto gone = rt::New<shop::Toy>("old");
  lua->GetGlobals()->Set("gone", gone);
  // The reference here and the Lua global still hold the toy after this, so scripts meet an object
  // that exists but counts as destroyed.
  rt::DestroyImmediate(gone);
  // Expected texts may be just part of the message. Near the end, a table holds 36 items, at 1 to
  // 5 and at 8, 16 and so on up to 2^33. Lua may look for a table's length by doubling an index,
  // and would then meet an item at each step and arrive in the billions, so that length mustn't
  // decide how much room a list gets. The 400 keys set and cleared first leave spare slots in the
  // table.
  const std::pair<const char*, const char*> cases[] = {
      {"toy:Sell()", "ArgumentException: bad argument #1 to 'Sell' (whole number expected, got no value)"},
      {"toy:Sell(2.5)", "ArgumentException: bad argument #1 to 'Sell' (whole number expected, got number)"},
      {"toy:Sell(1 << 40)", "ArgumentException: bad argument #1 to 'Sell' (whole number expected, got number)"},
      {"toy.Sell(4)", "ArgumentException: call 'Sell' with ':' on an object, not on a number"},
      {"toy.Sell(rt.Vector3(), 4)", "ArgumentException: 'Sell' is no method of Vector3"},
      {"toy:Describe({})", "ArgumentException: no form of 'Describe' takes (table)"},
      {"shop.Toy()", "(String expected, got no value)"},
      {"toy:Paint(3)", "ArgumentException: no form of 'Paint' takes (number)"},
      {"toy:Fail()", "InvalidOperationException: out of glue"},
      {"toy.Stock = 'many'", "ArgumentException: Stock takes a whole number, not a string"},
      {"toy.colour = 1", "MissingMemberException: colour is no member"},
      {"toy.neighbour = rt.Vector3()", "ArgumentException: neighbour takes a Toy, not a Vector3"},
      {"return toy.marks[3]", "IndexOutOfRangeException: item 3 of a list of 3"},
      {"toy.marks[3] = 1", "IndexOutOfRangeException: item 3 of a list of 3"},
      {"toy.marks[0] = 'x'", "ArgumentException: the list takes a whole number, not a string"},
      {"return toy.marks[-1]", "IndexOutOfRangeException: item -1 of a list of 3"},
      {"gone:Sell(1)", "ObjectDisposedException: Sell of a destroyed Toy"},
      {"return gone.Stock", "ObjectDisposedException: Stock of a destroyed Toy"},
      {"toy:Ask(nil)", "NullReferenceException: Object reference not set to an instance of an object"},
      {"toy:Ask(function() return {} end)",
       "InvalidCastException: the function at shop.lua:1 gave a table, not a whole number"},
      {"return rt.Vector3('x')", "ArgumentException: x takes a number, not a string"},
      {"getmetatable(toy).__gc(toy)", "attempt to index a boolean value"},
      {"shop.Size.Small = 2", "NotSupportedException: the values of an enumeration are fixed"},
      {"toy:Put(5)", "bad argument #1 to 'Put' (Shelf expected, got number)"},
      {"getmetatable(shop).__index(5, 'Toy')", "attempt to index a boolean value"},
      // A table of a few items that seems to have billions.
      {"local text = {'return {1, 2, 3, 4'} for i = 1, 400 do text[#text + 1] = ', k' .. i .. ' = 1' end "
       "local t = load(table.concat(text) .. '}')() for i = 1, 400 do t['k' .. i] = nil end "
       "t[5] = 1 for i = 3, 33 do t[1 << i] = 1 end toy:Sum(t)",
       "bad argument #1 to 'Sum' (list of whole number expected, got table)"},
      {"error({})", ""},
      {"local function f() return f() + 1 end; f()", "stack overflow"},
      {"local function f() return toy:Ask(f) end; f()", "stack overflow"},
      {"local function nest(n, f) if n == 0 then return f() end "
       "return (string.gsub('x', 'x', function() return nest(n - 1, f) end)) end "
       "local function f() return coroutine.wrap(function() return nest(150, function() return toy:Ask(f) end) end)() "
       "end f()",
       "stack overflow"},
      {"return load('\\27Lua')()", "attempt to call a nil value"},
      {"require('nowhere')", "module 'nowhere' not found:"},
  };
  // The last overflow cases recurse through C++ as well, by way of Ask, string.gsub and
  // coroutines, so Lua's own count of nested script calls isn't enough to stop them before the
  // native stack runs out. They must end as ordinary errors, since the later cases use the same
  // environment.
  for (const auto& [script, expected] : cases) {
    const std::string error = ErrorOf(script);
    EXPECT_NE(error.find(expected), std::string::npos) << script << "\n" << error;
  }
  // These library entries are missing from the environment, and eight nils make an empty line in
  // Run. The os table itself remains, as the next check shows.
  EXPECT_EQ(Run("return io, os.execute, os.remove, dofile, loadfile, package.loadlib, debug.getregistry, string.dump"),
            "");
  EXPECT_EQ(Run("return os.time() > 0"), "True");
  // The capture has to exist before the script runs. An unknown name of an enumeration is no
  // error: it reads as nil and leaves a message in the log.
  rt::LogCapture log;
  EXPECT_EQ(Run("return shop.Size.Huge"), "");
  EXPECT_TRUE(log.Contains("Size has no Huge"));
}

TEST_F(Lua, LoadersAreAskedInOrderAndNameTheirChunk) {
  std::string asked;
  // Changes the name and then declines. The next loader must still be given "hill", so a change
  // made by a loader that finds nothing is dropped.
  lua->AddLoader([&](std::string& name) -> std::optional<std::vector<uint8_t>> {
    asked += "1" + name;
    name = "wrong";
    return std::nullopt;
  });
  lua->AddLoader([&](std::string& name) -> std::optional<std::vector<uint8_t>> {
    asked += "2" + name;
    // The good module starts with a UTF-8 byte order mark, which has to be skipped before Lua
    // parses the text. Its fail function stands on the second line, which the error further down
    // must name.
    const std::string text = name == "bad" ? "local = 1"
                                           : "\xEF\xBB\xBFlocal name, path = ...\n"
                                             "return {where = path, fail = function() error('no') end}";
    // The new name becomes the chunk's name in error messages and reaches the module as its second
    // argument, path.
    name = "Assets/" + name + ".lua";
    return std::vector<uint8_t>(text.begin(), text.end());
  });
  // Wrapping the call in a table counts its results. The second require gives the same table
  // without asking the loaders again, so asked holds one round.
  EXPECT_EQ(Run("local all = {require('hill')}; return #all, all[1] == require('hill'), all[1].where"),
            "1 True Assets/hill.lua");
  EXPECT_EQ(asked, "1hill2hill");
  EXPECT_EQ(ErrorOf("require('hill').fail()"), "Assets/hill.lua:2: no");
  EXPECT_NE(ErrorOf("require('bad')").find("Assets/bad.lua:1:"), std::string::npos);
}

TEST_F(Lua, ReferencesOutliveTheirEnvironment) {
  auto toy = rt::New<shop::Toy>("bear");
  auto globals = lua->GetGlobals();
  globals->Set("toy", toy);
  // The same function is put behind an event and a delegate, and the finaliser calls into the toy
  // when its table is collected, at the latest as the environment ends.
  Run("function add() end; toy.onSold:Add(add); toy.onPraise = add; setmetatable({}, {__gc = function() toy:Sell(1) "
      "end})");
  auto add = globals->Get<rt::Action<>>("add");
  auto table = lua->NewTable();
  table->Set("key", toy);
  EXPECT_EQ(table->Get("key").GetObject(), toy.GetObject());
  EXPECT_EQ(lua->GetGlobals().Get(), globals.Get());
  // The event, the delegate and the C++ variable add all hold one function, and it is listed once,
  // by chunk and line.
  EXPECT_EQ(lua->GetHeldFunctions(), std::vector<std::string>{"shop.lua:1"});
  lua->SetStrict(true);
  // In strict mode, ending an environment whose functions are still held throws; the second call
  // goes through although the holders remain.
  EXPECT_THROW(lua->Dispose(), rt::InvalidOperationException);
  lua->Dispose();

  // Delegates to functions of the ended environment do nothing when called. Praise still answers
  // "praised" because its delegate is not null, merely without effect.
  add();
  toy->Sell(1);
  EXPECT_EQ(toy->Praise(), "praised");
  // A table that outlives its environment reads as empty, ignores what is set and can be disposed
  // twice. Running a new script, by contrast, throws.
  EXPECT_TRUE(table->Get("key").IsEmpty());
  table->Set("key", 1);
  table->Dispose();
  table->Dispose();
  EXPECT_THROW(lua->DoString("x = 1"), rt::ObjectDisposedException);
  EXPECT_EQ(globals->GetLength(), 0);
  toy->onSold.Clear();
}

TEST_F(Lua, AScriptThatEndsItsOwnEnvironmentRunsToItsEnd) {
  auto toy = rt::New<shop::Toy>("bear");
  lua->GetGlobals()->Set("toy", toy);
  // Dispose arrives from inside Sell, which the script itself called. The Lua state has to last
  // until DoString returns, as the script still makes a hundred calls into C++ after this.
  toy->onSold.Add([this](int) { lua->Dispose(); });
  EXPECT_EQ(Run("toy:Sell(1); local t = {}; for i = 1, 100 do t[i] = toy:Describe(i) end; return #t"), "100");
  EXPECT_TRUE(lua->IsDisposed());
}

TEST_F(Lua, AnEnvironmentWhoseOwnerGoesDuringACallStaysForIt) {
  const int64_t before = rt::Object::GetLiveCount();
  auto brief = rt::New<rt::LuaEnvironment>();
  brief->GetGlobals()->Set("toy", rt::New<shop::Toy>("bear"));
  // Captures brief by reference, so the script's call to leave drops the owner's reference while
  // DoString is still running.
  brief->GetGlobals()->Set("leave", rt::Action<>([&] { brief = nullptr; }));
  // A plain reference owns nothing, so the running call has to keep the environment alive itself.
  // Once the call is over the environment may be gone, and last must not be used again.
  rt::LuaEnvironment& last = *brief;
  EXPECT_EQ(last.DoString("leave() return toy:Describe(1)").at(0).ToString(), "bear*1");
  EXPECT_LE(rt::Object::GetLiveCount(), before);
}

TEST_F(Lua, ObjectsAreLetGoOf) {
  const int64_t before = rt::Object::GetLiveCount();
  Run("for i = 1, 1000 do shop.Toy('t').price = shop.Price(i) end");
  Run("local t = shop.Toy('self'); t.onPraise = function() return t end");  // a circle through both sides
  // The function holds the toy and the static event holds the function, so a Remove that kept
  // anything would keep a toy for each turn.
  Run("for i = 1, 100 do local t = shop.Toy('ear') local function f() return t end "
      "shop.Toy.opened:Add(f) shop.Toy.opened:Remove(f) end");
  // What the first collection and the Tick let go of can free more on the other side, which the
  // second collection then picks up.
  lua->CollectGarbage();
  lua->Tick();
  lua->CollectGarbage();
  // The loops make 1,100 toys, so keeping one per turn would far exceed the two objects allowed
  // here.
  EXPECT_LE(rt::Object::GetLiveCount(), before + 2);
  // Lua runs no finaliser for what one of them makes as the environment ends.
  shop::Toy::best = rt::New<shop::Toy>("bear");
  // During Dispose the finaliser fetches the toy into Lua once more. That late reference has to be
  // released too, or the toy would outlive the clearing of best below.
  Run("last = setmetatable({}, {__gc = function() shop.Toy.GetInstance():Sell(1) end})");
  lua->Dispose();
  shop::Toy::best = nullptr;
  EXPECT_LE(rt::Object::GetLiveCount(), before);
}

TEST_F(Lua, JsonGoesThereAndBack) {
  const std::pair<const char*, const char*> cases[] = {
      {"return j.encode({1, 2.5, true, j.null, 'a\"\\n'})", R"([1,2.5,true,null,"a\"\n"])"},
      {"return j.encode({a = {}}) , j.encode({[3] = 1})", R"({"a":{}} [null,null,1])"},
      {"return j.decode('{\"a\": [1, -2.5e1, 12345678901234567890]}').a[2]", "-25"},
      {"return j.decode('\"\\\\u4e2d\\\\ud83d\\\\ude00/\"')", "中😀/"},
      {"return j.decode('9223372036854775807'), j.decode('-9223372036854775808')",
       "9223372036854775807 -9223372036854775808"},
      {"return j.decode('{\"a\": \"one\\n\\ttwo\"}').a", "one\n\ttwo"},
      {"return j.decode('null') == j.null, math.type(j.decode('3')), math.type(j.decode('3.0'))", "True integer float"},
  };
  for (const auto& [script, expected] : cases)
    EXPECT_EQ(Run("local j = require('cjson'); " + std::string(script)), expected);
  // Long brackets hand the text to the decoder untouched, so Lua doesn't interpret its backslashes
  // or quotes first. 1e999 is well formed but too large for a double, and is refused as well.
  for (const char* text :
       {"", "[1,]", "{\"a\"}", "01", "1.", "tru", "\"a", "\"\\x\"", "[1] 2", "-", "\"\\u12g4\"", "1e999", "[1"})
    EXPECT_NE(ErrorOf("require('cjson').decode([==[" + std::string(text) + "]==])").find("JSON:"), std::string::npos)
        << text;
  // Nesting is limited, so deep input gives an error instead of exhausting the stack. The same
  // limit ends the encoding of a table that contains itself.
  EXPECT_NE(ErrorOf("require('cjson').decode(string.rep('[', 100000))").find("deep"), std::string::npos);
  EXPECT_NE(ErrorOf("local t = {}; t.t = t; require('cjson').encode(t)").find("deep"), std::string::npos);
  // Filling the gaps as for {[3] = 1} would take about 2^40 nulls here, so such a sparse table is
  // refused.
  EXPECT_NE(ErrorOf("require('cjson').encode({[1 << 40] = 1})").find("gaps"), std::string::npos);
  EXPECT_NE(ErrorOf("require('cjson').encode({0 / 0})").find("NaN"), std::string::npos);
}

}  // namespace
