#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/res/Res.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace res_test {
using rt::New;
using rt::Ref;
using ZQV::Res;

// Keeps count of itself and loads nothing.
struct Manager : rt::Object, Res::IResourceManager {
  RT_LOCAL_OBJECT(Manager, Res::IResourceManager)
  Manager(std::string name, std::string appId) : name(std::move(name)), appId(std::move(appId)) {}
  void Dispose() override {
    isDisposed = true;
    disposed += name + "@" + appId + " ";
    // Thrown after the flag and the record are set, so a failing Dispose still shows up in the
    // text, as "bad@hall ".
    if (name == "bad") throw rt::IOException("stuck");
  }
  const std::string& GetAppId() const override { return appId; }
  const std::string& GetName() const override { return name; }
  bool GetDisposed() const override { return isDisposed; }
  bool HasAsset(const rt::Type*, const std::string&) override { return false; }
  rt::Task<bool> HasAssetAsync(const rt::Type*, std::string) override { co_return false; }
  Ref<Res::IRes> Load(const rt::Type*, const std::string&, Res::ReleasePolicy) override { return nullptr; }
  rt::Task<Ref<Res::IRes>> LoadAsync(const rt::Type*, std::string, rt::CancelToken, Res::ReleasePolicy) override {
    co_return nullptr;
  }
  Ref<Res::ISceneRes> LoadScene(const std::string&, bool, bool) override { return nullptr; }
  rt::Task<Ref<Res::ISceneRes>> LoadSceneAsync(std::string, bool, bool) override { co_return nullptr; }
  void Unload(const Ref<Res::IRes>&) override {}
  void Unload(const std::string&) override {}
  void UnloadAll(Res::ReleasePolicy) override {}
  bool PreloadBundles(const Locations&) override { return false; }
  rt::Task<bool> PreloadBundlesAsync(Locations, rt::CancelToken) override { co_return false; }
  bool HasStaticAsset(const std::string&) override { return false; }
  std::string GetStaticAssetPath(const std::string&) override { return ""; }
  rt::Task<std::string> GetStaticAssetPathAsync(std::string, rt::CancelToken) override { co_return ""; }
  std::string name, appId;
  bool isDisposed = false;
  // Static, because it collects from all managers and is read after they may be gone.
  static inline std::string disposed;
};

// One object plays factory, indexer manager and indexer, so Start can install it in both places
// and AddIndexer can return itself.
struct Kit : rt::Object, Res::IResourceManagerFactory, Res::IIndexerManager, Res::IResIndexer {
  RT_LOCAL_OBJECT(Kit, Res::IResourceManagerFactory, Res::IIndexerManager, Res::IResIndexer)
  Ref<Res::IResourceManager> Create(const std::string& name, const std::string& appId) override {
    return New<Manager>(name, appId);
  }
  Ref<Res::IResIndexer> AddIndexer(const rt::Box& input) override {
    // Refused before anything is recorded, so a damaged catalog leaves no trace in the text.
    if (input == rt::Box("damaged")) throw rt::InvalidDataException("damaged");
    catalogs += input.ToString() + " ";
    return this;
  }
  rt::Task<Ref<Res::IResIndexer>> AddIndexerAsync(rt::Box input) override { co_return AddIndexer(input); }
  void RemoveIndexer(const Ref<Res::IResIndexer>&) override { catalogs += "removed "; }
  bool GetUseBinary() const override { return false; }
  static inline std::string catalogs;
};

class ResTest : public testing::Test {
 protected:
  void SetUp() override {
    ZQV::Impl::ModuleSteps::AddStarts();
    Manager::disposed.clear();
    Kit::catalogs.clear();
  }
  void TearDown() override { ZQV::Impl::Cleaner::Execute(); }
  static void Start() {
    auto kit = New<Kit>();
    Res::SetIndexerManager(kit);
    Res::SetManagerFactory(kit);
  }
  // Declared before the steps and therefore destroyed after them. Both still exist while TearDown
  // runs.
  rt::LogCapture log;
  ZQV::Impl::ModuleSteps steps{"Res", Start, Res::ClearEverything};
};

TEST_F(ResTest, ThereIsOneManagerForEachNameAndApp) {
  // Has to come first: the error is logged only while no list exists, and GetOrNewManager below
  // creates it.
  EXPECT_FALSE(Res::FindManager("ui", "hall"));
  EXPECT_TRUE(log.Contains("Res.FindManager: _resourceManagers is null, name=ui, appId=hall"));
  auto manager = Res::GetOrNewManager("ui", "hall"), other = Res::GetOrNewManager("ui", "garden");
  EXPECT_EQ(Res::GetOrNewManager("ui", "hall"), manager);
  EXPECT_EQ(Res::FindManager("ui", "garden"), other);
  // No such pair exists, so nothing is disposed; the record checked below holds "ui@hall " alone.
  Res::DisposeManager("ui", "nowhere");
  Res::DisposeManager("ui", "hall");
  EXPECT_EQ(Manager::disposed, "ui@hall ");
  // The old manager is still held here, so a new one cannot have the same address by chance.
  EXPECT_FALSE(Res::GetOrNewManager("ui", "hall") == manager);
  // Disposed behind the back of Res, it stays listed until the next lookup sweeps it out.
  other->Dispose();
  EXPECT_FALSE(Res::FindManager("ui", "garden"));
  EXPECT_FALSE(Res::GetOrNewManager("ui", "garden")->GetDisposed());
  Res::GetOrNewManager("ui", "");
  EXPECT_TRUE(log.Contains("[GetOrNewManager] appId is null or empty, name=ui"));

  // The plus turns each lambda into a plain function pointer, giving the braced list a single
  // element type.
  for (auto call :
       {+[] { Res::GetManager("ui"); }, +[] { Res::FindManager("ui"); }, +[] { Res::DisposeManager("ui"); }})
    EXPECT_THROW(call(), rt::NotSupportedException);
}

TEST_F(ResTest, CatalogsGoToTheIndexerManager) {
  auto indexer = Res::AddIndexer("a");
  EXPECT_TRUE(Res::AddIndexerAsync("b").GetResult());
  EXPECT_THROW(Res::AddIndexerAsync("damaged").GetResult(), rt::InvalidDataException);
  // Res drops a null indexer before it reaches the Kit, which is why "removed " appears only once.
  Res::RemoveIndexer(nullptr);
  Res::RemoveIndexer(indexer);
  EXPECT_EQ(Kit::catalogs, "a b removed ");
}

TEST_F(ResTest, TheResetDisposesEveryManagerOnce) {
  // The failing manager stands in the middle, so "scene@hall " in the record proves that the reset
  // went on after the exception.
  for (const char* name : {"ui", "bad", "scene"}) Res::GetOrNewManager(name, "hall");
  ZQV::Impl::Cleaner::Execute();
  EXPECT_EQ(Manager::disposed, "ui@hall bad@hall scene@hall ");
  EXPECT_TRUE(log.Contains("[ZQV] ClearEverything: Res"));
  EXPECT_FALSE(Res::FindManager("ui", "hall"));
  // A reset alone is not final: the next request starts the service again and gets a manager.
  EXPECT_TRUE(Res::GetOrNewManager("ui", "hall"));
  ZQV::Bootstrapper::ClearEverything();
  ZQV::Impl::Cleaner::Execute();
  // With Bootstrapper::ClearEverything called before the cleaner, CheckInit no longer succeeds and
  // the request returns null.
  EXPECT_FALSE(Res::GetOrNewManager("ui", "hall"));
}

}  // namespace res_test
