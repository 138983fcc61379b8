/*
 * Checks that a fault in a shader, or in a file it includes, is logged once with the right file
 * and line. Each case supplies the end of a fragment stage and becomes a shader file of its own in
 * a temporary folder that is added to Resources. The shader is then found by name and drawn while
 * the log is captured.
 */
#include <gtest/gtest.h>

#include "engine/assets/Resources.h"
#include "engine/graphics/GraphicsDevice.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"

namespace rt {

TEST(ShaderFiles, AnErrorNamesTheFileAndTheLineWhereItStands) {
  test::TempFolder folder;
  folder.Write("Good.glsl", "// one\nfloat Good() { return 1.0; }");
  folder.Write("Bad.glsl", "#include \"Good.glsl\"\n\nfloat Bad() { return nothing; }\n");
  folder.Write("Circle.glsl", "\n#include \"Circle.glsl\"\n");
  folder.Write("Bad.pass", "# a state\ncull Sideways\n");
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {"#include \"Good.glsl\"\n#include \"Good.glsl\"\nvoid main() { Good(); }", {}},
      {"#include \"Bad.glsl\"\nvoid main() {}", {"Bad.glsl:3("}},
      {"#include \"Good.glsl\"\nvoid main() { nothing; }", {"Shaders/Case/2.shader", "0:7("}},
      {"\n#include \"Lost.glsl\"", {"Case/3.shader' is wrong in line 7: there is no file 'Lost.glsl'"}},
      {"#include \"Circle.glsl\"", {"'Circle.glsl' is wrong in line 2"}},
      {"include \"Bad.pass\"", {"'Bad.pass' is wrong in line 2"}},
  };
  for (size_t i = 0; i < std::size(cases); ++i) {
    folder.Write(fmt::format("Shaders/Case/{}.shader", i),
                 fmt::format("shader Case/{}\npass Draw\nvertex:\nvoid main() {{}}\nfragment:\n{}", i, cases[i].first));
  }
  Resources::AddFolder(folder.GetPath());
  for (size_t i = 0; i < std::size(cases); ++i) {
    LogCapture log;
    // The capture spans finding and drawing, so it does not matter which of them reports the
    // fault.
    auto commands = New<CommandBuffer>();
    if (auto shader = Shader::Find(fmt::format("Case/{}", i))) commands->DrawFullScreen(New<Material>(shader));
    GraphicsDevice::Get().Execute(*commands);
    EXPECT_EQ(log.Lines().size(), cases[i].second.empty() ? 0u : 1u) << i;
    for (const std::string& part : cases[i].second)
      EXPECT_TRUE(log.Contains(part)) << testing::PrintToString(log.Lines());
  }
  EXPECT_FALSE(Shader::Find("Case/9"));
}

}  // namespace rt
