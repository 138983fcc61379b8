/*
 * Writes short scripts into a temporary folder and checks the line that an error names, and the
 * colours at a shape's edge over a clear sky.
 */
#include "tools/kestrum-films/Script.h"

#include "engine/core/Exception.h"
#include "tests/support/TempFolder.h"

namespace films {

TEST(FilmScript, ErrorsNameTheirLine) {
  test::TempFolder folder;
  // Remarks and empty lines count too: the unknown "horn" stands in the fifth line.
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

TEST(FilmScript, AShapeOnClearGroundHasItsOwnColourUpToItsEdge) {
  test::TempFolder folder;
  const char* const script = "size 32 32\nframes 1 12\nalpha\nsky 00000000\ndisc ffffff 20 20 16 16\n";
  const rt::Image picture = Script(folder.Write("a.film", script)).Paint(0);
  int edges = 0;
  for (size_t i = 0; i < picture.pixels.size(); ++i) {
    // Rows are 64 pixels wide, so a pixel's alpha lies 32 further on. Where that is 0 the colour
    // does not matter.
    if (i % 64 >= 32 || picture.pixels[i + 32].r == 0) continue;  // The right half shows the alpha.
    EXPECT_EQ(picture.pixels[i].r, 255);
    edges += picture.pixels[i + 32].r < 255;
  }
  // Without half covered pixels the loop would prove nothing about edges.
  EXPECT_GT(edges, 0);
}

}  // namespace films
