#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/text/Regex.h"

// Holds the packages to the rules of docs/map.md. Each rule is also shown a small tree that breaks it.
namespace {

// The text of each file, by its path from the top.
using Tree = std::map<std::string, std::string>;
using Faults = std::vector<std::string>;
using Uses = std::map<std::string, std::set<std::string>>;

Tree ReadRepository() {
  Tree tree{{"docs/map.md", rt::File::ReadAllText("docs/map.md")}};
  for (const char* top : {"engine", "packages", "stand-ins", "host", "games", "tools", "tests", "benchmarks"})
    for (const std::string& path : rt::Directory::GetFiles(top, "*", rt::Directory::Search::AllBelow))
      if (path.ends_with(".h") || path.ends_with(".cpp") || path.ends_with("/CMakeLists.txt"))
        tree[path] = rt::File::ReadAllText(path);
  return tree;
}

const Tree& Repository() {
  static const Tree tree = ReadRepository();
  return tree;
}

bool LiesBelow(const std::string& path, const std::string& folder) {
  return ("/" + path).find("/" + folder + "/") != std::string::npos;
}

// Returns the nearest folder above the file that has a CMakeLists.txt.
std::string PackageOf(const Tree& tree, std::string path) {
  for (size_t slash; (slash = path.rfind('/')) != std::string::npos;) {
    path.resize(slash);
    if (tree.contains(path + "/CMakeLists.txt")) break;
  }
  return path;
}

// Returns the files of the tree that the file includes, found as the compiler finds them.
std::vector<std::string> IncludesOf(const Tree& tree, const std::string& path) {
  const std::string& text = tree.at(path);
  constexpr std::string_view kMark = "#include \"";
  std::vector<std::string> found;
  for (size_t at = text.find(kMark); at != std::string::npos; at = text.find(kMark, at + 1)) {
    if (at > 0 && text[at - 1] != '\n') continue;
    size_t begin = at + kMark.size();
    std::string name = text.substr(begin, text.find('"', begin) - begin);
    for (const std::string& file : {path.substr(0, path.rfind('/') + 1) + name, name, "packages/" + name}) {
      if (!tree.contains(file)) continue;
      found.push_back(file);
      break;
    }
  }
  return found;
}

void Walk(Uses& uses, const std::string& package, std::vector<std::string>& way, Faults& circles) {
  if (auto again = std::ranges::find(way, package); again != way.end()) {
    std::string circle;
    for (; again != way.end(); ++again) circle += *again + " -> ";
    circles.push_back(circle + package);
    return;
  }
  way.push_back(package);
  // Taking the uses away visits each of them once.
  for (const std::string& used : std::exchange(uses[package], {})) Walk(uses, used, way, circles);
  way.pop_back();
}

Faults Circles(const Tree& tree) {
  Uses uses;
  for (auto& [path, text] : tree) {
    if (LiesBelow(path, "tests")) continue;
    std::string package = PackageOf(tree, path);
    for (const std::string& header : IncludesOf(tree, path))
      if (std::string used = PackageOf(tree, header); used != package) uses[package].insert(used);
  }
  Faults circles;
  std::vector<std::string> way;
  for (auto& [package, used] : uses) Walk(uses, package, way, circles);
  return circles;
}

bool MaySeeInternal(const Tree& tree, const std::string& path, const std::string& header) {
  if (LiesBelow(path, "games")) return PackageOf(tree, path) == PackageOf(tree, header);
  if (LiesBelow(path, "tests") || path.starts_with("benchmarks/")) return true;
  bool isPublicHeader = path.ends_with(".h") && !LiesBelow(path, "internal");
  return !isPublicHeader && PackageOf(tree, path) == PackageOf(tree, header);
}

Faults ForeignInternals(const Tree& tree) {
  Faults faults;
  for (auto& [path, text] : tree)
    for (const std::string& header : IncludesOf(tree, path))
      if (LiesBelow(header, "internal") && !MaySeeInternal(tree, path, header))
        faults.push_back(path + " includes " + header);
  return faults;
}

Faults MissingFromMap(const Tree& tree) {
  Faults faults;
  for (auto& [path, text] : tree) {
    if (!path.ends_with("/CMakeLists.txt") || text.find("app_package(") == std::string::npos) continue;
    std::string package = PackageOf(tree, path);
    if (tree.at("docs/map.md").find("\n| `" + package + "` |") == std::string::npos) faults.push_back(package);
  }
  return faults;
}

// Returns the names of a file's static lists of references.
std::set<std::string> StaticRefLists(const std::string& text) {
  static const rt::Regex list(R"(^(?:|\s*static (?:inline )?)std::\w+<[^(]*\bRef<[^(]*>&? (?:\w+::)*(\w+)(?:;| =|\{))");
  std::set<std::string> names;
  for (size_t at = 0; (at = text.find("Ref<", at)) != std::string::npos; at = text.find('\n', at)) {
    const size_t begin = text.rfind('\n', at) + 1;
    if (auto match = list.Match(text.substr(begin, text.find('\n', at) - begin))) names.insert(match->groups[1]);
  }
  return names;
}

// What leaves such a list dies last, when the list is whole again: destructors may come back to it.
Faults DeathsInsideOfLists(const Tree& tree) {
  Faults faults;
  for (auto& [path, text] : tree) {
    if (LiesBelow(path, "tests")) continue;
    std::set<std::string> names = StaticRefLists(text);
    if (auto header = tree.find(path.substr(0, path.rfind('.')) + ".h"); header != tree.end())
      names.merge(StaticRefLists(header->second));
    for (const std::string& name : names) {
      const rt::Regex removal(R"((?<![\w.>])(?:std::erase_if\((?:\w+::)*)" + name + ",|" + name + R"(\.clear\(\)))");
      if (auto match = removal.Match(text)) faults.push_back(path + ": " + match->groups[0]);
    }
  }
  return faults;
}

Tree ThreePackagesWith(Tree files) {
  files.insert({{"packages/r/a/CMakeLists.txt", "app_package()"},
                {"packages/r/a/A.h", "#include \"r/b/B.h\""},
                {"packages/r/a/internal/Secret.h", ""},
                {"packages/r/b/CMakeLists.txt", "app_package()"},
                {"packages/r/b/B.h", "#include \"r/b/inner/C.h\""},
                {"packages/r/b/inner/CMakeLists.txt", "app_package()"},
                {"packages/r/b/inner/C.h", ""}});
  return files;
}

TEST(Packages, IncludeEachOtherInNoCircle) {
  EXPECT_EQ(Circles(Repository()), Faults{});

  const std::string include = "#include \"r/a/A.h\"";
  EXPECT_EQ(Circles(ThreePackagesWith({{"packages/r/b/inner/C.cpp", include}})),
            Faults{"packages/r/a -> packages/r/b -> packages/r/b/inner -> packages/r/a"});
  EXPECT_EQ(Circles(ThreePackagesWith({{"packages/r/b/inner/tests/CTest.cpp", include}})), Faults{});
}

TEST(Packages, KeepTheirInternalHeadersToThemselves) {
  EXPECT_EQ(ForeignInternals(Repository()), Faults{});

  auto includedBy = [](const std::string& path) {
    return ForeignInternals(ThreePackagesWith(
        {{"packages/r/a/tests/games/g/CMakeLists.txt", "app_game(g)"}, {path, "#include \"r/a/internal/Secret.h\""}}));
  };
  for (std::string path : {"packages/r/b/B.cpp", "packages/r/b/internal/Other.h", "packages/r/a/Public.h",
                           "games/hall/Hall.cpp", "packages/r/a/tests/games/g/Game.cpp"})
    EXPECT_EQ(includedBy(path), Faults{path + " includes packages/r/a/internal/Secret.h"});
  for (std::string path : {"packages/r/a/A.cpp", "packages/r/a/internal/Other.h", "packages/r/b/tests/Fixture.h",
                           "tests/visit/VisitTest.cpp", "benchmarks/A.cpp"})
    EXPECT_EQ(includedBy(path), Faults{});
}

TEST(Packages, HaveTheirLineInTheMap) {
  EXPECT_EQ(MissingFromMap(Repository()), Faults{}) << "Each of these needs a line in docs/map.md.";

  const std::string map = "See `packages/r/b`.\n| `packages/r/a` | A |\n| `packages/r/b/inner` | C |\n";
  EXPECT_EQ(MissingFromMap(ThreePackagesWith({{"docs/map.md", map}})), Faults{"packages/r/b"});
}

TEST(Packages, LetNobodyDieInsideOfAStaticList) {
  EXPECT_EQ(DeathsInsideOfLists(Repository()), Faults{}) << "Use rt::TakeOut or std::exchange(list, {}).";

  const std::string list = "std::vector<rt::Ref<Guest>> guests;\n";
  const std::string use = "void F() { std::erase_if(guests, IsGone); }\n";
  EXPECT_EQ(DeathsInsideOfLists({{"a/A.cpp", list + use}, {"a/B.cpp", use}}), Faults{"a/A.cpp: std::erase_if(guests,"});
  EXPECT_EQ(DeathsInsideOfLists({{"a/A.h", "  static inline " + list}, {"a/A.cpp", "void F() { A::guests.clear(); }"}}),
            Faults{"a/A.cpp: guests.clear()"});
  EXPECT_EQ(DeathsInsideOfLists({{"a/A.cpp", "  " + list + "  guests.clear();"}}), Faults{}) << "a local list";
}

}  // namespace
