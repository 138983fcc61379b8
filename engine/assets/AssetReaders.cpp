/*
 * Turns the bytes of an asset into a PreparedAsset with the reader registered for its class or for
 * an ancestor of it. The reader does at once what any thread can do, and returns a make function
 * for the rest, along with the addresses that this will ask for. The table of readers is shared
 * under a lock and filled by the static list below and by other calls of Add. GetTypeOfFile uses
 * the same table the other way round, from a file's ending to a class.
 */
#include "engine/assets/AssetReaders.h"

#include <map>
#include <mutex>

#include "engine/assets/TextAsset.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/files/Path.h"
#include "engine/fonts/Font.h"
#include "engine/graphics/ComputeShader.h"
#include "engine/graphics/Shader.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/DataAsset.h"
#include "engine/scene/content/SceneReader.h"

namespace rt {
namespace {

struct Known {
  std::string endings;  // " .png .jpg "
  AssetReaders::Reader read;
};
struct Readers {
  std::mutex lock;
  // By name: the classes of a code module may go.
  std::map<std::string, Known, std::less<>> byType;
};
// As a local static, the table is there as soon as a static Own object of another source file
// calls Add, whatever the order of initialization.
Readers& GetReaders() {
  static Readers readers;
  return readers;
}

AssetReaders::Reader FindReader(std::string_view typeName) {
  const Type* type = Type::Find(typeName);
  if (!type) throw InvalidDataException("there is no class " + std::string(typeName));
  Readers& all = GetReaders();
  std::lock_guard guard(all.lock);
  for (const Type::Ancestor& ancestor : type->GetAncestors()) {
    auto found = all.byType.find(ancestor.type->GetFullName());
    // An entry without a reader, such as rt.Scene, is passed over. The reader is returned as a
    // copy, so it runs after the lock is released.
    if (found != all.byType.end() && found->second.read) return found->second.read;
  }
  throw InvalidDataException("nobody reads assets of the class " + std::string(typeName));
}

PreparedAsset ReadPicture(ByteView bytes, const std::string& name) {
  auto image = std::make_shared<Image>(DecodeImage(bytes, name));
  return {[image](const Ref<AssetResolver>&) -> Ref<EngineObject> { return New<Texture2D>(*image); }, {}};
}

PreparedAsset ReadFile(ByteView bytes, const std::string&) {
  auto copy = std::make_shared<Bytes>(bytes.begin(), bytes.end());
  // Moves the bytes out, so make() can hand them over only once.
  return {[copy](const Ref<AssetResolver>&) -> Ref<EngineObject> { return New<TextAsset>(std::move(*copy)); }, {}};
}

template <class T>
PreparedAsset ReadShader(ByteView bytes, const std::string& name) {
  return {[text = DecodeText(bytes), name](const Ref<AssetResolver>&) -> Ref<EngineObject> {
            return T::Parse(text, name);
          },
          {}};
}

PreparedAsset ReadFont(ByteView bytes, const std::string& name) {
  auto copy = std::make_shared<Bytes>(bytes.begin(), bytes.end());
  return {[copy, name](const Ref<AssetResolver>&) -> Ref<EngineObject> {
            Ref<Font> font = Font::FromBytes(*copy, name);
            font->SetName("");  // the bundle names it
            return font;
          },
          {}};
}

using Make = Ref<EngineObject> (*)(const ContentText& content, const Ref<AssetResolver>& assets);
template <Make make>
PreparedAsset ReadText(ByteView bytes, const std::string& name) {
  auto content = std::make_shared<ContentText>(DecodeText(bytes), name);
  return {[content](const Ref<AssetResolver>& assets) { return make(*content, assets); }, content->GetAddresses()};
}

Ref<EngineObject> MakeDataAsset(const ContentText& content, const Ref<AssetResolver>& assets) {
  return DataAsset::Load(content, assets);
}
Ref<EngineObject> MakeAsset(const ContentText& content, const Ref<AssetResolver>& assets) {
  return SceneReader(content, assets).ReadAsset();
}
Ref<EngineObject> MakeTemplate(const ContentText& content, const Ref<AssetResolver>& assets) {
  auto objects = SceneReader(content, assets).ReadObjects();
  if (objects.size() == 1) return objects[0];
  // The objects already exist and would stay behind after the throw, so they are destroyed first.
  for (const Ref<SceneObject>& object : objects) DestroyImmediate(object);
  throw InvalidDataException("a template has one root object, not " + std::to_string(objects.size()));
}

const AssetReaders::Own own[] = {
    {"rt.Texture2D", ".png .jpg .jpeg", &ReadPicture},
    {"rt.Shader", ".shader", &ReadShader<Shader>},
    {"rt.ComputeShader", ".compute", &ReadShader<ComputeShader>},
    {"rt.Font", ".ttf .otf", &ReadFont},
    {"rt.SceneObject", ".template .prefab", &ReadText<&MakeTemplate>},
    {"rt.Scene", ".scene", nullptr},  // SceneManager loads these
    {"rt.DataAsset", "", &ReadText<&MakeDataAsset>},
    {"rt.EngineObject", ".asset", &ReadText<&MakeAsset>},
    {"rt.TextAsset", "", &ReadFile},
};

}  // namespace

void AssetReaders::Add(const std::string& type, const std::string& endings, Reader reader) {
  Readers& all = GetReaders();
  std::lock_guard guard(all.lock);
  // The spaces at both ends allow a search for whole endings: " .jpg " is found in " .png .jpg
  // .jpeg ", but " .jp " is not.
  all.byType[type] = {" " + endings + " ", std::move(reader)};
}

PreparedAsset AssetReaders::Prepare(std::string_view type, ByteView bytes, const std::string& name) {
  return FindReader(type)(bytes, name);
}

std::string AssetReaders::GetTypeOfFile(std::string_view name) {
  std::string ending = Path::GetExtension(name);
  // The table holds small letters: "Lamp.PNG" is looked up as ".png" and gives "rt.Texture2D".
  std::ranges::transform(ending, ending.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
  // Has to come before the search, which would find rt.EngineObject for this ending.
  if (ending == ".asset") return "";
  Readers& all = GetReaders();
  std::lock_guard guard(all.lock);
  for (auto& [type, known] : all.byType) {
    // An empty ending would be looked for as two spaces, which is just what a class registered
    // without endings has, so a file named "readme" could pass for an rt.DataAsset.
    if (!ending.empty() && known.endings.find(" " + ending + " ") != std::string::npos) return type;
  }
  return "rt.TextAsset";
}

}  // namespace rt
