/*
 * Sorts a content folder into bundles, finds which bundles need which, and writes them with their
 * catalogs. Read makes the parts, one for all languages and one for each language, and fills the
 * bundles from them; then it checks the assets and turns their references into needs between
 * bundles. Write packs the bundles first, because the catalogs carry the checksums of the packed
 * bytes. Parts and bundles refer to one another by index, so their order must stay as it is once
 * they are made. Write does not look at the problems that Read gathered: its caller must.
 */
#include "tools/kestrum-pack/ContentPacker.h"

#include <map>

#include "engine/assets/AssetBundleManifest.h"
#include "engine/assets/AssetReaders.h"
#include "engine/assets/ContentFolder.h"
#include "engine/assets/Resources.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/graphics/Shader.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "engine/text/Json.h"
#include "tools/kestrum-pack/PlainClasses.h"
#include "tools/kestrum-pack/TableSheet.h"

using namespace rt;

namespace {

constexpr std::string_view kLanguageFolder = "res#lang_";

// Data packs and their list are made by kestrum-data-packs.
bool IsPlainFile(std::string_view name) {
  return name.starts_with("video/") || name.starts_with("static/") || name.ends_with(".swmpa") ||
         name == "swmp-manifest.json";
}

bool IsText(std::string_view name) {
  std::string ending = Path::GetExtension(name);
  return ending == ".asset" || ending == ".template" || ending == ".prefab" || ending == ".scene";
}

Bytes BytesOf(const std::string& text) { return {text.begin(), text.end()}; }

uint32_t GetCrc(const Bytes& bundle) { return BundleFile("", ByteSource::Of(bundle)).GetCrc(); }

}  // namespace

ContentPacker::ContentPacker(std::string appId, std::string content)
    : _appId(std::move(appId)), _content(std::move(content)) {}

ContentPacker ContentPacker::ForModule(std::string moduleId, std::string content) {
  // Modules share one app id. From here on a filled _moduleId is what tells a module from an app.
  ContentPacker packer(CatalogContent::kModulesApp, std::move(content));
  packer._moduleId = std::move(moduleId);
  return packer;
}

void ContentPacker::Read() {
  // Part 0 is the content for all languages, with no language and no folder. "res#lang_en" then
  // gives a part with the language "en" and the folder "res#lang_en/".
  _parts.push_back({});
  for (const std::string& folder : Directory::GetDirectories(_content, std::string(kLanguageFolder) + "*")) {
    std::string name = Path::GetFileName(folder);
    _parts.push_back({name.substr(kLanguageFolder.size()), name + "/", {}});
  }
  // Each loop needs the one before it finished: Check finds the shaders' names, and Connect looks
  // up addresses and shaders of any bundle, also of later ones.
  for (size_t part = 0; part < _parts.size(); ++part) ReadPart(part);
  for (const Bundle& bundle : _bundles) {
    for (const AssetToPack& asset : bundle.assets) Check(bundle, asset);
  }
  for (size_t i = 0; i < _bundles.size(); ++i) {
    for (const AssetToPack& asset : _bundles[i].assets) Connect(i, asset);
  }
}

void ContentPacker::ReadPart(size_t part) {
  const std::string& folder = _parts[part].folder;
  ContentFolder content(Path::Combine(_content, folder));
  for (const AssetEntry& entry : content.GetEntries()) {
    std::string name(entry.name);
    // The walk from the top meets the language folders too, but these are read as parts of their
    // own.
    if (folder.empty() && name.starts_with(kLanguageFolder)) continue;
    if (_moduleId.empty() && IsPlainFile(name)) {
      // A sprite's entry has the name of its picture, and would list the same file twice.
      if (entry.type != "rt.Sprite") _parts[part].files.push_back({name, "/" + folder + name});
      continue;
    }
    std::string file = GetPath(part, name);
    // A problem does not stop the reading, so that one run can tell of many.
    if (name.ends_with(".bundle")) _problems.push_back(file + ": this ending is for bundles alone");
    if (entry.type.empty()) _problems.push_back(file + ": this is no asset");
    Bytes buffer;
    ByteView bytes = content.Read(entry, buffer);
    size_t bundle = FindBundle(part, name);
    if (TableSheet::IsTable(name)) {
      AddTable(_bundles[bundle], name, DecodeText(bytes));
      continue;
    }
    // try_emplace keeps the first. If both the common content and "res#lang_en" have "a.png", the
    // short address stays with the common one, which is read first, and "res#lang_en/a.png" leads
    // to the English one.
    _bundleOf.try_emplace(name, bundle);
    _bundleOf.try_emplace(folder + name, bundle);
    _bundles[bundle].assets.push_back({name, std::string(entry.type), {bytes.begin(), bytes.end()}});
  }
}

void ContentPacker::AddTable(Bundle& bundle, const std::string& name, const std::string& text) {
  std::string packedName = TableSheet::GetPackedName(name);
  try {
    bundle.assets.push_back({packedName, "rt.TextAsset", TableSheet::Pack(text, TableSheet::GetRequiredColumns(name))});
  } catch (const InvalidDataException& error) {
    _problems.push_back(GetPath(bundle.part, name) + ":" + error.what());
  }
  // Entered even if the table could not be packed, or each reference to it would be told as a
  // further problem. The index is reckoned from the bundle's place in memory, so `bundle` must be
  // an element of _bundles and not a copy.
  _bundleOf.try_emplace(packedName, size_t(&bundle - _bundles.data()));
}

size_t ContentPacker::FindBundle(size_t part, std::string_view asset) {
  // In the English part "fruit/red/a.png" goes to "res#lang_en/fruit.bundle", and "a.png" to
  // "res#lang_en/main.bundle".
  size_t end = asset.find('/');
  std::string name = end == std::string_view::npos ? "main" : std::string(asset.substr(0, end));
  name = _parts[part].folder + name + ".bundle";
  auto found = std::ranges::find(_bundles, name, &Bundle::name);
  // This may move all bundles in memory, so callers get an index and take their references
  // afterwards.
  if (found == _bundles.end()) found = _bundles.insert(found, {name, part, {}, {}});
  return size_t(found - _bundles.begin());
}

std::string ContentPacker::GetPath(size_t part, const std::string& name) const {
  return Path::Combine(_content, _parts[part].folder, name);
}

// Pictures, fonts and the like must be whole; the classes of the app itself are not known here. A picture's sprite is
// written as text, and refers to it.
void ContentPacker::Check(const Bundle& bundle, const AssetToPack& asset) {
  if (IsText(asset.name) || asset.type == "rt.Sprite" || !Type::Find(asset.type)) return;
  std::string file = GetPath(bundle.part, asset.name);
  try {
    Ref<EngineObject> made = AssetReaders::Prepare(asset.type, asset.bytes, file).make(nullptr);
    // Scenes and materials name a shader by the name it gives itself, which is known only once it
    // is made. Of two with the same name, the later one counts.
    if (Is<Shader>(made)) _bundleOfShader[made->GetName()] = size_t(&bundle - _bundles.data());
  } catch (const std::exception& error) {
    std::string problem = error.what();
    // The path goes in front only where the message lacks it.
    _problems.push_back(problem.find(file) != std::string::npos ? problem : file + ": " + problem);
  }
}

void ContentPacker::Connect(size_t bundle, const AssetToPack& asset) {
  if (!IsText(asset.name)) return;
  ContentText text(DecodeText(asset.bytes), GetPath(_bundles[bundle].part, asset.name));
  auto at = [&](uint32_t line) { return text.GetFile() + ":" + std::to_string(line) + ": "; };
  for (const ContentText::Problem& problem : SceneReader::Check(text, kPlainClasses))
    _problems.push_back(at(problem.line) + problem.text);
  for (const ContentNode& node : text.GetNodes()) {
    if (node.kind == ContentNode::Kind::Address) {
      std::string address = ContentText::Unescape(node.text);
      // The bundle's own part comes first: "a.png" in English content means "res#lang_en/a.png" if
      // there is one, and else the common file.
      auto found = _bundleOf.find(_parts[_bundles[bundle].part].folder + address);
      if (found == _bundleOf.end()) found = _bundleOf.find(address);
      if (found != _bundleOf.end()) {
        // This can be the bundle itself, when an asset refers to its neighbour. AddNeeds passes
        // over it, as it has been seen by then.
        _bundles[bundle].needs.insert(found->second);
        size_t part = _bundles[found->second].part;
        // Content for a language may use the common one, but not the other way round, nor that of
        // another language.
        if (part != 0 && part != _bundles[bundle].part)
          _problems.push_back(at(node.line) + "\"" + address + "\" is there for one language only");
      } else if (!Resources::Load(address, EngineObject::StaticType())) {
        // An address that no bundle has is still good if Resources can load it.
        _problems.push_back(at(node.line) + "there is no asset \"" + address + "\"");
      }
    } else if (node.key == "shader") {
      auto found = _bundleOfShader.find(ContentText::Unescape(node.text));
      if (found != _bundleOfShader.end()) _bundles[bundle].needs.insert(found->second);
    }
  }
}

void ContentPacker::AddNeeds(size_t bundle, std::vector<size_t>& order, std::set<size_t>& seen) const {
  // Marked before its needs are followed, so bundles that need each other do not recurse for ever.
  // If A needs B and C, and B needs C, the order is C, B, A.
  if (!seen.insert(bundle).second) return;
  for (size_t need : _bundles[bundle].needs) AddNeeds(need, order, seen);
  order.push_back(bundle);
}

// All other bundles that it needs, each after those that it needs itself.
std::vector<size_t> ContentPacker::GetAllNeeds(size_t bundle) const {
  std::vector<size_t> order;
  std::set<size_t> seen;
  AddNeeds(bundle, order, seen);
  // The bundle itself is put in after its needs, so it is the last.
  order.pop_back();
  return order;
}

CatalogContent ContentPacker::MakeCatalog(size_t part, const std::vector<uint32_t>& crcs) const {
  CatalogContent catalog;
  catalog.format = CatalogContent::kFormat;
  catalog.appId = _appId;
  catalog.id = part == 0 ? "main" : _parts[part].language;
  for (size_t i = 1; i < _parts.size(); ++i) {
    if (part == 0 || part == i) catalog.languages.push_back(_parts[i].language);
  }
  catalog.binary = part == 0 && _parts.size() > 1;
  catalog.files = _parts[part].files;

  // Bundles of other parts are listed too if this part needs them, so that each dependency named
  // below has its entry in the same catalog. `crcs` must have the order of _bundles.
  std::set<size_t> listed;
  for (size_t i = 0; i < _bundles.size(); ++i) {
    if (_bundles[i].part != part) continue;
    listed.insert(i);
    for (size_t need : GetAllNeeds(i)) listed.insert(need);
  }
  for (size_t i : listed) {
    CatalogContent::Bundle bundle{_bundles[i].name, "/" + _bundles[i].name, crcs[i], {}};
    for (size_t need : GetAllNeeds(i)) bundle.dependencies.push_back(_bundles[need].name);
    catalog.bundles.push_back(std::move(bundle));
    if (_bundles[i].part != part) continue;
    // Only the last entry is compared, so the types of one address are joined when they directly
    // follow each other.
    for (const AssetToPack& asset : _bundles[i].assets) {
      // One entry for all that is to be had at an address.
      if (catalog.assets.empty() || catalog.assets.back().name != asset.name) {
        catalog.assets.push_back({asset.name, {}, _bundles[i].name});
      }
      catalog.assets.back().types.push_back(asset.type);
    }
  }
  return catalog;
}

CatalogContent ContentPacker::MakeModuleCatalog(const std::vector<uint32_t>& crcs) const {
  CatalogContent all = MakeCatalog(0, crcs);
  all.id = _moduleId;
  all.binary = false;
  std::map<std::string, std::vector<std::string>> labels;
  for (size_t part = 1; part < _parts.size(); ++part) {
    const CatalogContent own = MakeCatalog(part, crcs);
    for (const CatalogContent::Bundle& bundle : own.bundles) {
      // A language's catalog also lists the common bundles that it needs. They are in `all`
      // already, and the folder in front tells them apart.
      if (bundle.name.starts_with(_parts[part].folder)) all.bundles.push_back(bundle);
    }
    for (const CatalogContent::Asset& asset : own.assets) {
      const std::string address = asset.name + "_" + own.id;
      all.assets.push_back({address, asset.types, asset.bundle, asset.name});
      // A file's own name as a label gathers its address in each language that has it; the
      // locale's label gathers all that the language has.
      for (const std::string& label : {asset.name, "Locale-" + own.id}) labels[label].push_back(address);
    }
  }
  for (auto& [name, assets] : labels) all.labels.push_back({name, std::move(assets)});
  // Done last, so that the bundles of the languages get it too: for a module "m7", "/main.bundle"
  // becomes "#m7#/main.bundle".
  for (CatalogContent::Bundle& bundle : all.bundles) bundle.path = "#" + _moduleId + "#" + bundle.path;
  return all;
}

void ContentPacker::Write(const std::string& output) const {
  auto write = [&](const std::string& name, const Bytes& bytes) {
    std::string path = Path::Combine(output, name);
    Directory::Create(Path::GetDirectoryName(path));
    File::WriteAllBytes(path, bytes);
  };
  auto manifest = DataAsset::Create<AssetBundleManifest>();
  std::vector<uint32_t> crcs;
  for (size_t i = 0; i < _bundles.size(); ++i) {
    Bytes bytes = PackBundle(_appId, _bundles[i].assets);
    // All bundles are packed before the first catalog is made, since a catalog may list any of
    // them with its checksum.
    crcs.push_back(GetCrc(bytes));
    write(_bundles[i].name, bytes);
    AssetBundleManifest::Bundle& bundle = manifest->bundles.emplace_back();
    bundle.name = _bundles[i].name;
    for (size_t need : GetAllNeeds(i)) bundle.dependencies.push_back(_bundles[need].name);
  }
  // A module ends here, with neither manifest nor plain files.
  if (!_moduleId.empty()) return write("catalog_ab.json", BytesOf(ToJson(MakeModuleCatalog(crcs), true)));
  std::string text = SceneWriter(nullptr).WriteAsset(*manifest);
  write("AssetBundles", PackBundle(_appId, {{"AssetBundleManifest", "rt.AssetBundleManifest", BytesOf(text)}}));
  for (size_t part = 0; part < _parts.size(); ++part) {
    const auto& [language, folder, files] = _parts[part];
    std::string name = part == 0 ? "catalog.json" : folder + language + "_catalog.json";
    write(name, BytesOf(ToJson(MakeCatalog(part, crcs), true)));
    for (const CatalogContent::File& file : files) {
      // The catalog's path without its slash, "video/a.mp4" for "/video/a.mp4", is the file's
      // place in both the content and the output.
      std::string path = file.path.substr(1);
      write(path, File::ReadAllBytes(Path::Combine(_content, path)));
    }
  }
}
