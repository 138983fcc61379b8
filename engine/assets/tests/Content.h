/*
 * Provides the asset classes, packing helpers and fixture that the bundle tests share. A test
 * hands its files to the fixture as pairs of path and text; they are written to a folder, packed
 * through ContentFolder into one bundle file and loaded from there. The fixture remembers each
 * bundle that passes through it and unloads it when the test ends.
 */
#pragma once
#include <gtest/gtest.h>

#include "engine/assets/AssetBundle.h"
#include "engine/assets/BundleFile.h"
#include "engine/assets/ContentFolder.h"
#include "engine/core/Log.h"
#include "engine/files/File.h"
#include "engine/graphics/Material.h"
#include "engine/graphics/Sprite.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/DataAsset.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace asset_tests {

using namespace rt;

class Card : public DataAsset {
  RT_OBJECT(Card)
  std::string title;
  Ref<Texture2D> picture;
  // May lead back to this card, so code that follows the chain needs its own way to stop.
  Ref<Card> next;
};

class Lamp : public Behaviour {
  RT_OBJECT(Lamp)
  Ref<Sprite> sprite;
  Ref<SceneObject> spare;  // a template
  Ref<Lamp> sameSpare;     // the component of it
};

// Built from a range, so zero bytes inside binary data are kept.
inline std::string TextOf(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

// A picture of one colour as a file.
inline std::string MakePng(int width, int height) {
  return TextOf(EncodePng({width, height, std::vector<Color32>(size_t(width * height), Color32{200, 100, 50, 255})}));
}

// A folder as a bundle file.
inline Bytes PackFolder(const std::string& folder, const std::string& appId) {
  ContentFolder content(folder);
  std::vector<AssetToPack> assets;
  for (const AssetEntry& entry : content.GetEntries()) {
    Bytes buffer;
    ByteView bytes = content.Read(entry, buffer);
    // The bytes are copied because the view may point into buffer, which ends with this round of
    // the loop.
    assets.push_back({std::string(entry.name), std::string(entry.type), {bytes.begin(), bytes.end()}});
  }
  return PackBundle(appId, assets);
}

class ContentTest : public testing::Test {
 protected:
  ~ContentTest() override {
    // Runs before the members are destroyed, so the temporary folders still exist while the
    // bundles close. Entries can be empty, from a failed load or a bundle the test unloaded
    // itself.
    for (const Ref<AssetBundle>& bundle : opened) {
      if (bundle) bundle->Unload(true);
    }
    SceneManager::Reset();
  }
  // Packs these files and opens the bundle.
  Ref<AssetBundle> Open(const std::string& name, const std::string& appId,
                        const std::vector<std::pair<std::string, std::string>>& files) {
    // Files from an earlier call with the same name stay in the folder and are packed again, so
    // use a new name for a different set.
    for (auto& [path, text] : files) app.Write(name + ".files/" + path, text);
    std::string path = app.Write(name + ".bundle", TextOf(PackFolder(app / (name + ".files"), appId)));
    return Keep(AssetBundle::Load(path));
  }
  Ref<AssetBundle> Keep(Ref<AssetBundle> bundle) { return opened.emplace_back(std::move(bundle)); }

  test::TempAppFolders app;
  TestLoop loop;
  std::vector<Ref<AssetBundle>> opened;
};

}  // namespace asset_tests
