#pragma once
#include <string>
#include <vector>

#include "engine/core/Object.h"

namespace rt {

// A catalog as its JSON file has it, member by member. Read and written with FromJson and ToJson.
struct CatalogContent {
  RT_RECORD(CatalogContent)
  struct Bundle {
    RT_RECORD(Bundle)
    std::string name;  // "hall.bundle"
    std::string path;  // "/hall.bundle", see AssetLocation::kBundle
    uint32_t crc = 0;
    std::vector<std::string> dependencies;  // names of all bundles that its assets refer to, in order of loading
  };
  struct Asset {
    RT_RECORD(Asset)
    std::string name;  // its address
    std::vector<std::string> types;
    std::string bundle;
    std::string nameInBundle;  // empty where that is its address
  };
  struct Label {
    RT_RECORD(Label)
    std::string name;                 // "Locale-en"
    std::vector<std::string> assets;  // the addresses of those that carry it
  };
  struct File {
    RT_RECORD(File)
    std::string name;
    std::string path;
  };
  static constexpr int kFormat = 1;
  // The app id that the catalogs of all modules share, so that one look-up serves them all. A module's own id is the
  // catalog's `id`, and the paths of its bundles begin with it: "#Common#/main.bundle".
  static constexpr const char* kModulesApp = "modules";

  int format = 0;
  std::string appId;
  std::string id;                      // "main", or what tells a further catalog of the app apart
  std::vector<std::string> languages;  // that there is content for
  bool binary = false;                 // the languages have catalogs of their own
  std::vector<Bundle> bundles;
  std::vector<Asset> assets;
  std::vector<File> files;
  std::vector<Label> labels;
};

}  // namespace rt
