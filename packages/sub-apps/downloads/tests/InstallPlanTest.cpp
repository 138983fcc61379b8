/*
 * Checks, without any download, how InstallPlan chooses the parts to fetch. Each case writes a
 * record of installed hashes to disk, builds the server's offer and the structure of the next
 * version in memory, and passes them to InstallPlan::Make. The keys to fetch, the refusal and the
 * record that RecordAfter foretells are then compared with the table.
 */
#include "sub-apps/downloads/modules/InstallPlan.h"

#include "engine/text/Json.h"
#include "sub-apps/server-data/tests/ServerDataFixture.h"

namespace downloads_test {

using App::Main::InstallPlan;
using App::Main::KeyResourceModel;
using Kestrum::Nimbo::SubAppSys::SubAppStructInfo;

// Version 2 is offered of a sub-app that a child plays in English. Each part's hash is its first letter and the version.
struct InstallPlanTest : test::ServerDataFixture {
  // The hashes end in 2 whatever version is given: default has d2 and fr has f2. A recorded hash
  // that ends in 1 is therefore outdated, and one that ends in 2 is right already.
  static rt::Ref<App::Main::SubAppModel> Offer(const std::string& version, const std::vector<std::string>& languages) {
    auto part = [](const std::string& key) {
      return rt::New<KeyResourceModel>(key, key.substr(0, 1) + "2", 1, std::vector<std::string>{"http://a.example"});
    };
    const auto offer = rt::New<App::Main::SubAppModel>();
    offer->VersionCode = version;
    offer->DefaultResource = part("default");
    offer->CodeResource = part("code");
    for (const std::string& language : languages) offer->LangResources.push_back(part(language));
    return offer;
  }
};

TEST_F(InstallPlanTest, FetchesWhatIsNewAndRefusesWhatCouldNotBePlayed) {
  // The keys in fetch are separated by spaces and their order counts. The version stands last so
  // that only the case with an older server has to give it.
  const struct {
    const char* what;
    std::string record, wanted;
    std::vector<std::string> offered;  // languages
    std::string fetch, after;          // no record after a refusal
    const char* version = "2.0.0";
  } cases[] = {
      {"all parts are new", R"({"default":"d1","code":"c1","en":"e1"})", "en", {"en"}, "default code en",
       R"({"default":"d2","code":"c2","en":"e2"})"},
      {"the code has stayed", R"({"default":"d1","code":"c2","en":"e1"})", "en", {"en"}, "default en",
       R"({"default":"d2","code":"c2","en":"e2"})"},
      {"asked for in another language", R"({"default":"d1","code":"c1","en":"e1"})", "fr", {"en", "fr"},
       "default code fr en", R"({"default":"d2","code":"c2","en":"e2","fr":"f2"})"},
      {"the child's language is not there yet", R"({"default":"d1","code":"c1","en":"e1"})", "en", {}, "default code",
       ""},
      {"but its part is right already", R"({"default":"d1","code":"c1","en":"e2"})", "en", {}, "default code",
       R"({"default":"d2","code":"c2","en":"e2"})"},
      {"a third language is outdated", R"({"default":"d1","code":"c1","en":"e1","fr":"f1","default[s$a]":"a1"})", "en",
       {"en"}, "default code en", R"({"default":"d2","code":"c2","en":"e2","default[s$a]":"a1"})"},
      {"the server is older", R"({"default":"d1","code":"c1","en":"e1"})", "en", {"en"}, "",
       R"({"default":"d1","code":"c1","en":"e1"})", "0.9.0"},
  };
  for (const auto& [what, record, wanted, offered, fetch, after, version] : cases) {
    SCOPED_TRACE(what);
    // Each case begins with an empty disk, so that nothing recorded by the case before can count
    // as installed.
    EmptyDisk();
    Install("subapp/hall", "1.0.0");
    Folder().Write("data/subapp/hall/integrity.dat", record);
    Start();
    const auto hall = SubAppMan::GetData("hall", true);
    // The structure is the same in all cases and names e2 for English and f2 for French. This
    // decides the cases where English isn't offered: a recorded e1 doesn't match and the plan is
    // refused, while e2 matches and the plan goes ahead.
    const auto next = SubAppStructInfo::TryParse(
        R"({"languages":["en","fr"],"presetFileHashKeys":["x2_en","x4_en","x2_fr","x4_fr"],)"
        R"("presetFileHashValues":["e2","e2","f2","f2"]})");
    // The wanted language changes with the case, but the child plays in English throughout. That
    // is why asking for fr fetches en as well.
    const InstallPlan::Situation now{Offer(version, offered), hall, hall->GetIntegrityFileHashes(), next, wanted, "en"};
    const InstallPlan plan = InstallPlan::Make(now);
    std::string keys;
    for (const auto& part : plan.fetch) keys += (keys.empty() ? "" : " ") + part->Key;
    EXPECT_EQ(keys, fetch);
    // The plan must be refused exactly when the table gives no record.
    EXPECT_EQ(plan.refusal.empty(), !after.empty()) << plan.refusal;
    if (plan.fetch.empty() || after.empty()) continue;
    // Sorting both sides makes the comparison independent of the order in which the hashes are
    // kept.
    auto sorted = [](const InstallPlan::FileHashes& hashes) { return std::map(hashes.begin(), hashes.end()); };
    // Fetched parts take their new hash and current ones keep theirs. With fr at f1 and not
    // offered, fr drops out of the record, while default[s$a] stays at a1.
    EXPECT_EQ(sorted(InstallPlan::RecordAfter(now, plan.fetch)), sorted(rt::FromJson<InstallPlan::FileHashes>(after)));
  }
}

}  // namespace downloads_test
