#include "engine/assets/ContentFolder.h"

#include "engine/assets/AssetReaders.h"
#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/files/Directory.h"
#include "engine/files/FileAddress.h"
#include "engine/files/Path.h"
#include "engine/scene/content/SceneReader.h"

namespace rt {
namespace {

constexpr std::string_view kSprite = "rt.Sprite", kTexture = "rt.Texture2D";

// The class of an asset in text form.
std::string ReadClass(const Bytes& bytes) {
  ContentText content(std::string(bytes.begin(), bytes.end()), "");
  for (const ContentNode& node : content.GetChildren(content.GetRoot())) {
    if (node.kind != ContentNode::Kind::Element) continue;
    const Type* type = SceneReader::LookUpClass(node.text);
    return std::string(type ? type->GetFullName() : node.text);
  }
  return "";
}

// The package and the folder in it, "" for all of it.
std::pair<std::string, std::string> Split(const std::string& address) {
  FileAddress place(address);
  if (!place.GetEntry().empty() && Directory::Exists(place.GetPath())) {
    return {Path::CombineInside(place.GetPath(), place.GetEntry()), ""};
  }
  return {place.GetPath(), place.GetEntry().empty() ? "" : place.GetEntry() + "/"};
}

}  // namespace

ContentFolder::ContentFolder(const std::string& address, const std::string& appId) : BundleContent(address) {
  _appId = appId;
  auto [package, folder] = Split(address);
  _archive = Archive::OpenShared(package);
  const std::vector<ArchiveEntry>& files = _archive->GetEntries();
  for (size_t i = 0; i < files.size(); ++i) {
    std::string_view name = files[i].name;
    if (files[i].isFolder || !name.starts_with(folder)) continue;
    name.remove_prefix(folder.size());
    if (!name.starts_with('.') && name.find("/.") == std::string_view::npos) Add(i, name);
  }
  std::ranges::sort(_entries, {}, [](const AssetEntry& entry) { return std::tie(entry.name, entry.type); });
}

void ContentFolder::Add(size_t file, std::string_view name) {
  std::string& type = _types.emplace_back(AssetReaders::GetTypeOfFile(name));
  try {
    if (type.empty()) type = ReadClass(_archive->ReadEntry(file));
  } catch (const std::exception& error) {
    // Without a class nobody finds it; the other files stay usable.
    LogError(_path + ": " + std::string(name) + " cannot be read: " + error.what());
  }
  _entries.push_back({name, type, _archive->GetEntries()[file].size, int64_t(file)});
  if (type == kTexture) _entries.push_back({name, kSprite, 0, -1});
}

bool ContentFolder::Exists(const std::string& address) {
  auto [package, folder] = Split(address);
  if (folder.empty()) return Directory::Exists(package);
  auto isInside = [&](const ArchiveEntry& entry) { return entry.name.starts_with(folder); };
  return std::ranges::any_of(Archive::OpenShared(package)->GetEntries(), isInside);
}

ByteView ContentFolder::ReadEntry(const AssetEntry& entry, Bytes& buffer) const {
  if (entry.offset < 0) {
    std::string sprite = "Sprite \"" + ContentText::Escape(Path::GetFileNameWithoutExtension(entry.name)) +
                         "\"\n  texture: @\"" + ContentText::Escape(entry.name) + "\"\n";
    buffer.assign(sprite.begin(), sprite.end());
  } else {
    buffer = _archive->OpenEntry(size_t(entry.offset))->ReadToEnd();  // a file may have changed since
  }
  return buffer;
}

}  // namespace rt
