#include "tools/kestrum-films/Script.h"

#include "engine/core/Exception.h"
#include "tests/support/TempFolder.h"

namespace films {

TEST(FilmScript, ErrorsNameTheirLine) {
  test::TempFolder folder;
  const std::pair<const char*, const char*> cases[] = {
      {"size 32 32\n# Music.\n\ntune bell 0.2 C5\ntune horn 0.2 C5\n", "a.film:5"},
      {"size 32 32\ntune bell 0.2 C5\nsize 31 32\n", "a.film:3"},
  };
  for (const auto& [script, place] : cases) {
    try {
      Script film(folder.Write("a.film", script));
      ADD_FAILURE() << script;
    } catch (const rt::InvalidDataException& error) {
      EXPECT_NE(error.GetMessage().find(place), std::string::npos) << error.GetMessage();
    }
  }
}

}  // namespace films
