#include "tools/kestrum-pack/data-packs/DataPacker.h"

#include <set>

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/Component.h"
#include "engine/scene/content/DataAsset.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "engine/text/Json.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"
#include "tools/kestrum-pack/PlainClasses.h"
#include "world/simworld/IPackedRecords.h"
#include "world/simworld/swmp/LibraryArchive.h"
#include "world/simworld/swmp/NimboLibrarySettings.h"

using namespace rt;
namespace SimWorld = Kestrum::Nimbo::SimWorld;

namespace {

using SimWorld::PackEntries;
using SimWorld::SWMP::LibraryArchiveVer0;

constexpr std::string_view kLanguageFolder = "res#lang_";

bool IsObjects(const std::string& path) {
  const std::string ending = Path::GetExtension(path);
  return ending == ".template" || ending == ".prefab" || ending == ".scene";
}

// Whether there are records to move, and no class of the game's own, which can't be made here.
bool CanPack(const ContentText& text) {
  bool hasRecords = false;
  for (const ContentNode& node : text.GetNodes()) {
    if (!node.className.empty() && !SceneReader::LookUpClass(node.className)) return false;
    if (node.kind != ContentNode::Kind::Element || node.text == "object") continue;
    const Type* type = SceneReader::LookUpClass(node.text);
    if (!type) return false;
    hasRecords |= type->IsSubclassOf(SimWorld::IPackedRecords::StaticType());
  }
  return hasRecords;
}

// Notes the first problem that is logged while it lives, and keeps it from the console.
class Problems {
 public:
  Problems() { AddLogListener(_listener); }
  ~Problems() {
    RemoveLogListener(_listener);
    SetLogToConsole(_toConsole);
  }
  const std::string& GetFirst() const { return _first; }
  // Throws it, if there is one, with the file in front.
  void Throw(const std::string& path) const {
    if (!_first.empty()) throw InvalidDataException(_first.starts_with(path) ? _first : path + ": " + _first);
  }

 private:
  std::string _first;
  LogListener _listener = [this](const std::string& text, const std::string&, LogType type) {
    if (type != LogType::Log && _first.empty()) _first = text;
  };
  bool _toConsole = SetLogToConsole(false);
};

// The assets of one group. Only the addresses of its templates and data assets count here, and those of a game's own
// class can't be made: something empty stands for them.
class GroupAssets : public Object, public AssetResolver {
 public:
  RT_LOCAL_OBJECT(GroupAssets, AssetResolver)
  GroupAssets(Ref<AssetBundle> bundle, std::string folder) : _bundle(std::move(bundle)), _folder(std::move(folder)) {}
  ~GroupAssets() override {
    for (const auto& [address, standIn] : _standIns) DestroyImmediate(standIn);
  }
  Ref<EngineObject> Resolve(std::string_view address, const Type& type) override {
    const std::string name(address);
    if (auto found = _standIns.find(name); found != _standIns.end()) return found->second;
    const bool isOurs = &type == &SceneObject::StaticType() || Path::GetExtension(name) == ".asset";
    if (!isOurs || !File::Exists(Path::Combine(_folder, name))) return _bundle->Resolve(address, type);
    return _standIns[name] = Cast<EngineObject>(type.Make());
  }
  std::string GetAddress(EngineObject& asset) override {
    for (const auto& [address, standIn] : _standIns)
      if (standIn.Get() == &asset) return address;
    return _bundle->GetAddress(asset);
  }

 private:
  const Ref<AssetBundle> _bundle;
  const std::string _folder;
  std::map<std::string, Ref<EngineObject>> _standIns;
};

void MoveRecords(SceneObject& object, const std::string& key, PackEntries& pack) {
  int number = 0;
  for (const Ref<Component>& component : object.GetComponents<Component>()) {
    auto records = Cast<SimWorld::IPackedRecords>(component);
    if (records) records->MoveToPack(number++ == 0 ? key : key + "#" + std::to_string(number), pack);
  }
  for (int i = 0; i < object.GetTransform()->GetChildCount(); ++i)
    MoveRecords(*object.GetTransform()->GetChild(i)->GetSceneObject(), key + "/" + std::to_string(i), pack);
}

// All classes of toys and of their scripts are known here, so that a misspelt one need not wait for the game.
bool IsMisspelt(std::string_view name) {
  return (name.starts_with("Kestrum.Nimbo.SimWorld.") || name.starts_with("Quillfox.")) &&
         !SceneReader::LookUpClass(name);
}

void CheckText(const ContentText& text) {
  std::vector<std::string> problems;
  auto add = [&](uint32_t line, const std::string& what) {
    problems.push_back(text.GetFile() + ":" + std::to_string(line) + ": " + what);
  };
  for (const ContentText::Problem& problem : SceneReader::Check(text, kPlainClasses)) add(problem.line, problem.text);
  for (const ContentNode& node : text.GetNodes()) {
    for (std::string_view name : {node.className, node.kind == ContentNode::Kind::Element ? node.text : ""})
      if (IsMisspelt(name)) add(node.line, "there is no class " + std::string(name));
  }
  if (!problems.empty()) throw InvalidDataException(Join("\n", problems));
}

// Returns the text without its records, which are in the pack then. Empty where nothing is to be moved.
std::string PackObjects(const std::string& path, const std::string& key, const Ref<AssetResolver>& assets,
                        PackEntries& pack) {
  const ContentText text(File::ReadAllText(path), path);
  CheckText(text);
  if (!CanPack(text)) return "";
  Problems problems;
  std::vector<Ref<SceneObject>> objects = SceneReader(text, assets).ReadObjects();
  std::string result;
  // What refers to something that can't be loaded here stays as it is.
  if (problems.GetFirst().empty()) {
    PackEntries own;
    for (size_t i = 0; i < objects.size(); ++i) MoveRecords(*objects[i], key + "/" + std::to_string(i), own);
    problems.Throw(path);
    result = SceneWriter(assets).WriteObjects(objects);
    // So does what holds something that a component has made for itself, since no text can refer to that.
    if (problems.GetFirst().empty()) {
      for (const auto& [entry, data] : own) pack[entry] = data;
    } else {
      result.clear();
    }
  }
  for (const Ref<SceneObject>& object : objects) DestroyImmediate(object);
  return result;
}

// Returns the text of a data asset with its records in binary form. Empty for one that has none.
std::string PackAsset(const std::string& path, const std::string& key, const Ref<AssetResolver>& assets,
                      PackEntries& pack) {
  const ContentText text(File::ReadAllText(path), path);
  CheckText(text);
  if (!CanPack(text)) return "";
  Problems problems;
  const Ref<DataAsset> asset = DataAsset::Load(text, assets);
  std::string result;
  if (asset) {
    Cast<SimWorld::IPackedRecords>(asset)->MoveToPack(key, pack);
    result = SceneWriter(assets).WriteAsset(*asset);
    DestroyImmediate(asset);
  }
  problems.Throw(path);
  return result;
}

const ContentNode* Find(const ContentText& text, const ContentNode* node, std::string_view key) {
  if (!node) return nullptr;
  for (const ContentNode& child : text.GetChildren(*node))
    if (child.key == key) return &child;
  return nullptr;
}

// Returns the id by which a save makes the template's entity anew. None for one that is not saved, and for one that
// stands in a room: that finds its record there.
const ContentNode* FindSavedId(const ContentText& text) {
  const std::vector<ContentNode>& nodes = text.GetNodes();
  const auto entity = std::ranges::find(nodes, "Kestrum.Nimbo.SimWorld.SWEntity", &ContentNode::text);
  if (entity == nodes.end() || Find(text, &*entity, "_sceneEntityBits")) return nullptr;
  const ContentNode* mode = Find(text, Find(text, Find(text, &*entity, "entityConf"), "persistenceConf"), "mode");
  return mode && mode->text != "Off" ? Find(text, &*entity, "_entityId") : nullptr;
}

std::vector<uint8_t> MakeArchive(const PackEntries& pack) {
  LibraryArchiveVer0::Headers headers;
  std::vector<uint8_t> entries;
  for (const auto& [key, data] : pack) {
    auto start = int32_t(entries.size());
    Stowbin::StowbinSerializer::Serialize(TypeOf<Stowbin::SceneObjectFormatting::DataMap>(), &data, entries);
    headers[key] = {start, int32_t(entries.size()) - start};
  }
  if (entries.size() > INT32_MAX / 2) throw OverflowException("the records do not fit into one data pack");
  const std::vector<uint8_t> header = Stowbin::StowbinSerializer::Serialize(headers);
  std::vector<uint8_t> archive(LibraryArchiveVer0::SIGNATURE.begin(), LibraryArchiveVer0::SIGNATURE.end());
  archive.push_back(LibraryArchiveVer0::VERSION);
  const auto size = int32_t(header.size());
  Stowbin::StowbinSerializer::Serialize(TypeOf<int32_t>(), &size, archive);
  archive.insert(archive.end(), header.begin(), header.end());
  archive.insert(archive.end(), entries.begin(), entries.end());
  return archive;
}

}  // namespace

DataPacker::DataPacker(std::string content, std::string output)
    : _content(std::move(content)), _output(std::move(output)) {}

void DataPacker::Run() {
  // It stays loaded, since the content for a language refers to it.
  Ref<AssetBundle> common = AssetBundle::Load(_content);
  PackGroup("", "", common);
  for (const std::string& folder : Directory::GetDirectories(_content, std::string(kLanguageFolder) + "*")) {
    std::string name = Path::GetFileName(folder);
    Ref<AssetBundle> own = AssetBundle::Load(folder);
    PackGroup(name + "/", name.substr(kLanguageFolder.size()), own);
    own->Unload(true);
  }
  common->Unload(true);
  CheckEntityIds();
  if (!_problems.empty()) throw InvalidDataException(Join("\n", _problems));
  if (_groups.empty()) return;
  File::WriteAllText(Path::Combine(_output, SimWorld::Nimbo::NimboLibrarySettings::MANIFEST_PATH),
                     ToJson(SimWorld::SWMP::NimboLibraryManifest{_groups}));
}

void DataPacker::CheckEntityIds() {
  std::set<std::string> listed;
  std::vector<std::pair<std::string, std::string>> problems;  // behind the id that they are about
  for (const std::string& path : Directory::GetFiles(_content, "*", Directory::Search::AllBelow)) {
    const std::string ending = Path::GetExtension(path);
    if (ending != ".asset" && ending != ".template" && ending != ".prefab") continue;
    const ContentText text(File::ReadAllText(path), path);
    const std::vector<ContentNode>& nodes = text.GetNodes();
    if (nodes.size() > 1 && nodes[1].text == "Kestrum.Nimbo.SimWorld.SimpleEntityProvider") {
      for (const ContentNode& node : nodes)
        if (node.key == "entityId") listed.insert(ContentText::Unescape(node.text));
    } else if (const ContentNode* own = FindSavedId(text)) {
      const std::string id = ContentText::Unescape(own->text);
      problems.emplace_back(id, fmt::format("{}:{}: no list of entities has the id \"{}\" of {}", path, own->line, id,
                                            nodes[1].argument));
    }
  }
  // A game may have a provider of its own instead of lists.
  if (listed.empty()) return;
  for (const auto& [id, problem] : problems)
    if (!listed.contains(id)) _problems.push_back(problem);
}

void DataPacker::PackGroup(const std::string& folder, const std::string& language, const Ref<AssetBundle>& assets) {
  const std::string root = Path::Combine(_content, folder);
  const std::string group(language.empty() ? SimWorld::Nimbo::NimboLibrarySettings::DEFAULT_GROUP_ID : language);
  const Ref<AssetResolver> resolver = New<GroupAssets>(assets, root);
  PackEntries pack;
  for (const std::string& path : Directory::GetFiles(root, "*", Directory::Search::AllBelow)) {
    const std::string name = path.substr(path.find_first_not_of('/', root.size()));
    if (folder.empty() && name.starts_with(kLanguageFolder)) continue;
    const std::string target = Path::Combine(_output, folder, name);
    Directory::Create(Path::GetDirectoryName(target));
    std::string packed;
    try {
      if (IsObjects(name)) packed = PackObjects(path, group + "#" + name, resolver, pack);
      if (Path::GetExtension(name) == ".asset") packed = PackAsset(path, group + "#" + name, resolver, pack);
    } catch (...) {
      _problems.push_back(MessageOf(std::current_exception()));
    }
    packed.empty() ? File::Copy(path, target, true) : File::WriteAllText(target, packed);
  }
  if (pack.empty()) return;
  _groups.push_back(group);
  // The "$" of a language's address becomes "en_".
  const std::string archive = (language.empty() ? "" : language + "_") + "_com/simworld/lib.swmpa";
  const std::string target = Path::Combine(_output, folder, archive);
  Directory::Create(Path::GetDirectoryName(target));
  File::WriteAllBytes(target, MakeArchive(pack));
}
