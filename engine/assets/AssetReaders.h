#pragma once
#include "engine/core/Delegate.h"
#include "engine/crypto/Bytes.h"
#include "engine/scene/content/AssetResolver.h"

namespace rt {

// An asset after the part of the work that any thread can do.
struct PreparedAsset {
  // Makes it, on the main thread.
  Delegate<Ref<EngineObject>(const Ref<AssetResolver>&)> make;
  // The addresses of assets that it will ask for. They are prepared as well, before it is made.
  std::vector<std::string> references;
};

// How the assets of a class are read from their bytes.
//
//   rt::PreparedAsset ReadSong(rt::ByteView bytes, const std::string& name) {
//     return {[notes = Decode(bytes)](const rt::Ref<rt::AssetResolver>&) { return rt::New<Song>(notes); }};
//   }
//   rt::AssetReaders::Add("Kestrum.Hall.Song", ".song", &ReadSong);
//
// A reader serves the classes derived from its own too, as far as they have none themselves. The engine knows pictures,
// shaders, fonts, templates, everything that is written as text (data assets, materials, meshes, sprites), and plain
// files.
class AssetReaders {
 public:
  // The name is for messages. The bytes are gone after the call.
  using Reader = Delegate<PreparedAsset(ByteView bytes, const std::string& name)>;
  // `endings` are those of the files that hold such assets: ".png .jpg". Replaces an earlier one for the class.
  static void Add(const std::string& type, const std::string& endings, Reader reader);
  static PreparedAsset Prepare(std::string_view type, ByteView bytes, const std::string& name);
  // The class of what lies in a file with that name: "rt.TextAsset" when nobody claims it, "" for an asset in text
  // form, which names its class itself.
  static std::string GetTypeOfFile(std::string_view name);

  // For static objects of engine packages.
  struct Own {
    Own(const char* type, const char* endings, Reader reader) { Add(type, endings, std::move(reader)); }
  };
};

}  // namespace rt
