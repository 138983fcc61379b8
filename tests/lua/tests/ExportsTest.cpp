/*
 * Checks what scripts see of the engine by walking the linked list of rt::LuaExport entries. The
 * first test turns exported members into lines of text with Describe() and KindOf() and compares
 * them with the lists, so a change of wording there changes what the lists must say. The next two
 * hold the entries against the type data: exported names must exist, and enumerations met in
 * signatures must be exported too. The last makes a Lua environment for each class it tries and
 * calls the functions with odd arguments, while a temporary folder is the working directory.
 */
#include <filesystem>
#include <set>

#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneManager.h"
#include "foundation/union/DidavUrezi.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

// The lists in tests/lua/lists say what scripts see. Each package adds a file of its own there, with a part for each
// class. The test prints the lines that are missing.
//
//   Kestrum.Modules.Audio.AudioManager =      exactly these, beside those of its bases
//     static Instance: AudioManager
//     SetMusicPitch(number)
//   rt.Transform +                            at least these
//     position: Vector3
namespace {

using Names = std::set<std::string, std::less<>>;

const rt::Type* FindExport(const std::string& path) {
  for (const rt::LuaExport* line = rt::LuaExport::GetFirst(); line; line = line->GetNext()) {
    if (line->GetPath() == path) return &line->GetType();
  }
  return nullptr;
}

// The set's std::less<> lets callers look up a std::string_view without building a string.
Names NamesOf(const rt::Type& type) {
  const std::vector<std::string> names = rt::GetLuaNames(type);
  return {names.begin(), names.end()};
}

// As scripts know it.
std::string KindOf(const rt::Type& type) {
  // Runs only for the kinds below that hold something, and recursively: a list of optional numbers
  // becomes "list of number or nil".
  const auto element = [&] { return KindOf(type.GetContainer().element()); };
  switch (type.GetKind()) {
    case rt::Kind::Bool: return "boolean";
    case rt::Kind::String: return "text";
    case rt::Kind::Box: return "any";
    case rt::Kind::Ref:
    case rt::Kind::WeakRef: return element();
    case rt::Kind::Optional: return element() + " or nil";
    case rt::Kind::List: return "list of " + element();
    case rt::Kind::Map: return "table of " + element();
    case rt::Kind::Opaque: {
      const std::string name(type.GetName());
      return name.find("Delegate") != name.npos ? "function" : name;
    }
    // Number types all read the same, so a change from one to another does not show in the lists.
    default: return type.IsNumber() ? "number" : std::string(type.GetName());
  }
}

// GetX() is written as the property X, which it also is.
std::string Describe(const rt::Member& member) {
  const std::string name = member.name, result = member.type ? ": " + KindOf(member.GetType()) : "";
  const bool isStatic = member.kind == rt::MemberKind::StaticField || member.kind == rt::MemberKind::StaticMethod;
  const std::string start = isStatic ? "static " : "";
  // Relies on the order of MemberKind: whatever sorts before Method is written without
  // parentheses.
  if (member.kind < rt::MemberKind::Method) return start + name + result;
  // GetPitch() with a number as its result becomes "Pitch: number". With a parameter, without a
  // result or with the bare name Get it stays a function, as in "GetItem(number): text".
  const bool isGetter = member.parameterCount == 0 && member.type && name.starts_with("Get") && name.size() > 3;
  if (isGetter) return start + name.substr(3) + result;
  std::vector<std::string> parameters;
  for (size_t i = 0; i < member.parameterCount; ++i) parameters.push_back(KindOf(member.parameters[i]()));
  return start + name + "(" + rt::Join(", ", parameters) + ")" + result;
}

// Does not stop at the first entry for the type, so several entries add up, and the set drops
// lines that come twice, such as those of a field X and its GetX(). What GetMore() gives goes in
// unasked; the type's own members go in only if the entry has them.
void AddOwn(const rt::Type& type, Names& members) {
  for (const rt::LuaExport* line = rt::LuaExport::GetFirst(); line; line = line->GetNext()) {
    if (&line->GetType() != &type) continue;
    for (const rt::Member& member : line->GetMore())
      if (*member.name) members.insert(Describe(member));
    for (const rt::Member& member : type.GetOwnMembers())
      if (member.kind != rt::MemberKind::Base && *member.name && line->Has(member)) members.insert(Describe(member));
  }
}

TEST(LuaExports, AreThoseOfTheLists) {
  for (const std::string& file : rt::Directory::GetFiles("tests/lua/lists", "*.txt")) {
    Names own, all, listed;
    std::string path;
    bool isExact = false;
    // Compares and then empties the three sets. Listed members are sought in all, which is filled
    // from GetAncestors(), so inherited ones may be listed; own serves only to find what an exact
    // list leaves out.
    auto endClass = [&] {
      for (const std::string& member : listed) EXPECT_TRUE(all.contains(member)) << path << " lacks\n  " << member;
      for (const std::string& member : own)
        EXPECT_TRUE(!isExact || listed.contains(member)) << path << " also has\n  " << member;
      own = all = listed = {};
    };
    for (const std::string& line : rt::File::ReadAllLines(file)) {
      if (line.empty() || line.starts_with('#')) continue;
      if (line.starts_with("  ")) {
        listed.insert(line.substr(2));
        continue;
      }
      // Must come before path and isExact change, since it still judges the class before this
      // heading. At the first heading the sets are empty and nothing is checked.
      endClass();
      path = line.substr(0, line.find(' '));
      // The sign must be the last character: "rt.Transform +" gives the path "rt.Transform" and
      // isExact false, and so would a space after "=".
      isExact = line.ends_with('=');
      const rt::Type* type = FindExport(path);
      // Ends the whole test, so the classes and files that follow are not compared in that run.
      ASSERT_TRUE(type) << file << ": scripts do not see " << path;
      AddOwn(*type, own);
      for (const auto& ancestor : type->GetAncestors()) AddOwn(*ancestor.type, all);
    }
    // No heading follows the last class of a file, so it is checked here.
    endClass();
  }
}

TEST(LuaExports, NameOnlyMembersThatExist) {
  for (const rt::LuaExport* line = rt::LuaExport::GetFirst(); line; line = line->GetNext()) {
    const Names names = NamesOf(line->GetType());
    for (std::string_view name : line->GetNames()) EXPECT_TRUE(names.contains(name)) << line->GetPath() << ": " << name;
  }
}

TEST(LuaExports, ScriptsHaveTheNamesOfTheEnumerationsThatTheyMeet) {
  // Both sets are filled before they are compared, because an enumeration may stand later in the
  // list than the member that uses it.
  std::set<const rt::Type*> named, met;
  for (const rt::LuaExport* line = rt::LuaExport::GetFirst(); line; line = line->GetNext()) {
    named.insert(&line->GetType());
    for (const rt::Member& member : line->GetType().GetOwnMembers()) {
      if (!line->Has(member) || member.kind == rt::MemberKind::Base) continue;
      if (member.type) met.insert(&member.GetType());
      for (size_t i = 0; i < member.parameterCount; ++i) met.insert(&member.parameters[i]());
    }
  }
  for (const rt::Type* type : met)
    EXPECT_TRUE(type->GetKind() != rt::Kind::Enum || named.contains(type)) << type->GetFullName();
}

// Calls every function with arguments that make no sense, on objects that live and on one that is gone. Errors are
// fine, the end of the process is not.
TEST(LuaExports, SurviveWhateverAScriptPasses) {
  // Declared first and so destroyed last: the working directory has moved back out of the folder
  // by then.
  test::TempAppFolders app;
  // Some functions write and delete files; what is no path leads here at most.
  struct Place {
    explicit Place(const std::string& folder) { std::filesystem::current_path(folder); }
    ~Place() { std::filesystem::current_path(before); }
    // Set before the constructor's body runs, so it holds the old directory and not the new one.
    const std::filesystem::path before = std::filesystem::current_path();
  } place(app / "app");
  rt::TestLoop loop;
  rt::LogCapture log;
  Kestrum::Zaziv::DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
  int calls = 0;
  for (const rt::LuaExport* line = rt::LuaExport::GetFirst(); line; line = line->GetNext()) {
    // The script reaches a class by splitting its path at the dots, so rt.Transform is found as
    // _G["rt"]["Transform"].
    if (line->GetType().GetKind() == rt::Kind::Enum || line->GetPath().ends_with('>')) continue;
    const auto lua = rt::New<rt::LuaEnvironment>();
    // Up to four objects serve as the first argument: a component, a constructed object, the
    // Instance and the renderer of the destroyed object. Each of the 20 sets is padded with nil to
    // five arguments and tried once alone and once with each object, which makes 40 calls for a
    // function if only the renderer is there and 100 with all four. Reads and writes of properties
    // are not counted.
    const auto results = lua->DoString(R"(
      local path, names = ...
      local class = _G
      for name in path:gmatch('[^.]+') do class = class[name] end
      local gone = rt.SceneObject('gone')
      local part = gone:AddComponent(rt.SpriteRenderer)
      rt.EngineObject.DestroyImmediate(gone)
      local host = rt.SceneObject('host')
      local objects = {}
      local function add(made, object) if made and object ~= nil then objects[#objects + 1] = object end end
      add(pcall(function() return host:AddComponent(class) end))
      add(pcall(function() return class() end))
      add(pcall(function() return class.Instance end))
      add(true, part)
      local function call() error('inside') end
      local sets = {{}, {nil, nil, nil, nil}, {gone, gone, gone, gone}, {part, part}, {-1, -1, -1, -1, -1},
        {1e300, 1 / 0, 0 / 0}, {1 << 62, 1 << 62}, {2147483647, -2147483648, 0}, {'', '', '', ''},
        {'\0../..', '\xff', 'x'}, {{}, {}, {}}, {call, call, call}, {class, class}, {host, host, host},
        {host.transform, host.transform}, {rt.Vector3(0 / 0, 1 / 0, 0), rt.Vector3(), -1, true}, {call, call, 1, 0},
        {{'x', 'y'}, call, class}, {'x', class, -5}, {true, false}}
      local calls = 0
      local function try(f, ...) calls = calls + 1 pcall(f, ...) end
      for name, member in pairs(class) do
        for _, set in ipairs(sets) do
          if type(member) == 'function' then
            try(member, table.unpack(set, 1, 5))
            for _, object in ipairs(objects) do try(member, object, table.unpack(set, 1, 5)) end
          end
        end
      end
      for _, name in pairs(names) do
        for _, object in ipairs(objects) do
          pcall(function() return tostring(object[name]) end)
          for _, set in ipairs(sets) do pcall(function() object[name] = set[1] end) end
        end
      end
      return calls)",
                                       "attack", nullptr, {line->GetPath(), rt::GetLuaNames(line->GetType())});
    calls += results[0].Get<int>();
    // One frame runs while the environment still exists, so work that the calls put off can run
    // before Dispose().
    loop.Step();
    lua->Dispose();
  }
  // pcall hides errors, so a script that reached no functions would otherwise pass unnoticed. At
  // 100 calls for a function at most, this needs more than 100 functions.
  EXPECT_GT(calls, 10000);
  rt::SceneManager::Reset();
}

}  // namespace
