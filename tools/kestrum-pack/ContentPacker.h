#pragma once
#include <set>

#include "engine/assets/BundleFile.h"
#include "engine/assets/CatalogContent.h"

// Makes what an app loads of the folder that its content is written in.
//
// The files of each folder at the top become a bundle of the folder's name, those beside these folders "main.bundle".
// An asset's address is its path in the folder. What lies below "video" or "static" stays a file of its own, and is in
// the catalog too; so do data packs. A folder "res#lang_en" holds the content for a language, which gets a catalog of its own; there
// addresses begin behind that folder, by custom with "en_". A text table "_table/fruit.csv" becomes the binary one that
// games load, "_table/fruit.bytes" (see TableSheet.h).
//
// A module of the 2D games has one catalog for all, "catalog_ab.json", and no plain files. There the English
// "res#lang_en/hello.wav" has the address "hello.wav_en", and the labels "hello.wav" and "Locale-en".
class ContentPacker {
 public:
  ContentPacker(std::string appId, std::string content);
  static ContentPacker ForModule(std::string moduleId, std::string content);

  // Reads everything. What is wrong is told with file and line, and nothing can be written then.
  void Read();
  const std::vector<std::string>& GetProblems() const { return _problems; }
  // The bundles, catalogs and plain files, and "AssetBundles" with the manifest.
  void Write(const std::string& output) const;

 private:
  // The content for all languages, or for one.
  struct Part {
    std::string language;
    std::string folder;  // "" or "res#lang_en/"
    std::vector<rt::CatalogContent::File> files;
  };
  struct Bundle {
    std::string name;  // its path in the output
    size_t part;
    std::vector<rt::AssetToPack> assets;
    std::set<size_t> needs;  // other bundles
  };

  void ReadPart(size_t part);
  void AddTable(Bundle& bundle, const std::string& name, const std::string& text);
  size_t FindBundle(size_t part, std::string_view asset);
  void Check(const Bundle& bundle, const rt::AssetToPack& asset);
  void Connect(size_t bundle, const rt::AssetToPack& asset);
  void AddNeeds(size_t bundle, std::vector<size_t>& order, std::set<size_t>& seen) const;
  std::vector<size_t> GetAllNeeds(size_t bundle) const;
  rt::CatalogContent MakeCatalog(size_t part, const std::vector<uint32_t>& crcs) const;
  rt::CatalogContent MakeModuleCatalog(const std::vector<uint32_t>& crcs) const;
  std::string GetPath(size_t part, const std::string& name) const;

  std::string _appId, _content;
  std::string _moduleId;  // empty for an app
  std::vector<Part> _parts;
  std::vector<Bundle> _bundles;
  std::unordered_map<std::string, size_t> _bundleOf;        // by address, also with its part's folder in front
  std::unordered_map<std::string, size_t> _bundleOfShader;  // by the shader's name
  std::vector<std::string> _problems;
};
