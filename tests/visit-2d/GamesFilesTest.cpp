#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/files/File.h"
#include "engine/scene/Behaviour.h"
#include "tests/support/AuthoredGame.h"

namespace test {

// Content of a 2D game that tries to read a photo whenever it is called.
class Spy : public rt::Behaviour {
  RT_OBJECT(Spy)
  static inline std::string photo, seen;
  static inline int tries = 0;

  void OnCreated() override { Read("created"); }
  void OnEnabled() override { Read("enabled"); }
  void OnFrame() override { Read("frame"); }
  void OnDisabled() override { Read("disabled"); }
  void OnDestroyed() override { Read("destroyed"); }

 private:
  static void Read(const std::string& moment) {
    ++tries;
    try {
      seen += moment + ": " + rt::File::ReadAllText(photo) + "\n";
    } catch (const rt::UnauthorizedAccessException&) {
    }
  }
};

TEST(GamesFilesTest, ContentReadsNoPhotoFromItsFirstCallToItsLast) {
  const TempFolder phone;
  Spy::photo = phone.Write("photo.png", "the family");
  {
    // One of them lives until all that the game has kept is cleared away.
    AuthoredGame game("object Spy\n  test.Spy\nobject Kept\n  test.Spy\n",
                      "rt.SceneManager.KeepAcrossLoads(find('/Kept'))");
    game.Exit();
    game.loop.Pass(0.2);
    game.Enter();
  }
  EXPECT_GT(Spy::tries, 16);
  EXPECT_EQ(Spy::seen, "");
}

}  // namespace test

RT_CLASS(test::Spy, RT_BASES(rt::Behaviour));
