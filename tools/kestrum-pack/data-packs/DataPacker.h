#pragma once
#include <string>
#include <vector>

#include "engine/assets/AssetBundle.h"

// Moves the records of the simulated world out of a folder of content, as kestrum-pack takes it, into data packs:
//
//   templates/bear.template                            keeps a key in place of its entity's records
//   world/entities.asset                               keeps its own records, in binary form
//   _com/simworld/lib.swmpa                            the data pack for all languages
//   res#lang_en/en__com/simworld/lib.swmpa             the one for English
//   swmp-manifest.json                                 names the groups, "_Default" and "en"
//
// Everything else is copied. A text that has components of the game's own, which are not known here, keeps its records:
// games read them there as well.
class DataPacker {
 public:
  DataPacker(std::string content, std::string output);
  // Throws what is wrong with the files, a line for each, and what records have no binary form.
  void Run();

 private:
  // A toy that comes back from a save is made by the id in its template.
  void CheckEntityIds();
  void PackGroup(const std::string& folder, const std::string& language, const rt::Ref<rt::AssetBundle>& assets);

  std::string _content, _output;
  std::vector<std::string> _groups, _problems;
};
