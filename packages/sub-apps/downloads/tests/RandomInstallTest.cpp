// A child and a server do anything in any order with one game. One more request, and it is whole.
#include <random>

#include "sub-apps/downloads/tests/ContentServer.h"

namespace downloads_test {

class RandomInstallTest : public test::ContentServer {
 protected:
  using DataService = App::Main::SubAppDataService;

  // Publishes under the next number and puts a new data service in place of the current one, so
  // that the request below brings the new version's data. Downloads still under way may then
  // belong to an older version.
  void PublishNext() {
    Publish({"hall"}, GetVersion(++_number));
    DataService::SetInstance(rt::New<App::Main::BundleSubAppDataServiceV2>());
    EXPECT_TRUE(loop.Run(DataService::Current->RequestAsync(), 20000));
    DataService::Current->Terminate();
  }
  static std::string GetVersion(int number) { return std::to_string(number) + ".0.0"; }

  int _number = 0;
};

// KESTRUM_SEED=5 repeats another play.
TEST_F(RandomInstallTest, OneMoreRequestMakesTheGameWhole) {
  const char* wanted = getenv("KESTRUM_SEED");
  std::mt19937 random(wanted ? std::atoi(wanted) : 3);
  // Gives a number from 0 to count - 1. The count must not be 0, which is why cancelling first
  // checks that there are entries.
  auto below = [&](size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random); };
  StartApp();
  PublishNext();
  for (int play = 0; play < 8; ++play) {
    std::string story = "play " + std::to_string(play) + ":";
    std::vector<Entry> entries;
    for (int step = 0; step < 14; ++step) {
      // 0 adds an automatic request, 1 and 2 a manual one, and 8 does nothing but let time pass.
      const size_t choice = below(9);
      story += " " + std::to_string(choice);
      if (choice < 3) entries.push_back(Add("hall", choice ? Mode::Manual : Mode::Automatic));
      if (choice == 3 && !entries.empty()) entries[below(entries.size())]->CancelDownload();
      if (choice == 4) queue->SetIsPaused(below(2));
      if (choice == 5) rt::Guarded([] { SubAppMan::Delete("hall"); });
      if (choice == 6) PublishNext();
      if (choice == 7) phone->language = below(2) ? "zh" : "en";
      // Lets 0 to 29 frames pass, so that the next step meets the installation at another point.
      for (size_t frames = below(30); frames > 0; --frames) loop.StepWithWorkers();
    }
    SCOPED_TRACE(story);
    // A queue left paused would not become empty, and the checks below are about the English
    // files.
    queue->SetIsPaused(false);
    phone->language = "en";
    ASSERT_TRUE(loop.RunUntil([&] { return queue->GetEntries().empty(); }, 20000));
    auto last = Add("hall");
    ASSERT_TRUE(Finish(last)) << rt::ToText(last->GetException());
    const std::string version = GetVersion(_number);
    ASSERT_EQ(FindWrongFile("hall", version), "");
    ASSERT_TRUE(IsPlayable("hall"));
    const auto record = SubAppManUtil::ReadIntegrityHashData(Data("subapp/hall"));
    // The record must name the hashes of the latest version, not those of an earlier one that was
    // fetched during the play.
    for (const char* part : {"default", "code", "en"}) ASSERT_EQ(record->at(part), Md5(Zip(part, version))) << part;
  }
}

}  // namespace downloads_test
