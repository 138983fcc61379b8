#include <random>

#include "app-3d/loaders/AddressableLoader.h"
#include "app-3d/loaders/BasicLoaderQueue.h"
#include "app-3d/loaders/UrlAudioLoader.h"
#include "app-3d/loaders/UrlLoader.h"
#include "engine/assets/Assets.h"
#include "engine/assets/BundleFile.h"
#include "engine/assets/CatalogContent.h"
#include "engine/audio/tests/Ear.h"
#include "engine/device/Screen.h"
#include "engine/files/File.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/scene/content/Copy.h"
#include "engine/text/Json.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/LayoutElement.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/StackLayout.h"
#include "engine/ui/UIImage.h"
#include "engine/video/MediaDisplay.h"
#include "engine/video/tests/Films.h"
#include "services/caching/tests/RunningCache.h"
#include "services/zqv/scene/ISubApps.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"

namespace loaders_test {

using namespace ::App::Main;
using rt::New;
using rt::Ref;
using rt::Vector2;
using FillMode = LoaderUtil::FillMode;
using LoadType = LoaderUtil::LoadType;
using ZQV::Impl::Scene::ISubApp;
using ZQV::Impl::Scene::ISubApps;

rt::Bytes Png() { return rt::EncodePng({20, 10, std::vector<rt::Color32>(200, {255, 0, 0, 255})}); }
rt::Bytes Bundle() {
  const rt::ByteView card("object Card\n  RectTransform\n    sizeDelta: 30 60\n");
  return rt::PackBundle("hall", {{"card", "rt.SceneObject", {card.begin(), card.end()}},
                                 {"red.png", "rt.Texture2D", Png()},
                                 {"red.bytes", "rt.TextAsset", Png()},
                                 {"bad.bytes", "rt.TextAsset", {1, 2, 3}}});
}

// The game "hall", as far as loaders ask for it.
struct Running : rt::Object, ISubApps, ISubApp {
  RT_LOCAL_OBJECT(Running, ISubApps, ISubApp)
  Ref<ISubApp> GetCurrentSubApp() override { return this; }
  Ref<ISubApp> CreateSubApp(const std::string&) override { return nullptr; }
  const std::string& GetAppId() const override { return id; }
  bool GetIsStarted() const override { return true; }
  bool GetIsUnloaded() const override { return false; }
  rt::Task<> StartupAsync(std::string, rt::CancelToken, ZQV::Scene::Animation) override { return nullptr; }
  const std::string id = "hall";
};

class Loaders : public test::RunningCache {
 protected:
  Loaders() {
    rt::Screen::Get().width = rt::Screen::Get().height = 64;
    canvas = New<rt::SceneObject>("canvas");
    canvas->AddComponent<rt::Canvas>();
  }

  // In a place of 64 x 64.
  template <class T>
  Ref<T> Make(LoadType type) {
    const auto object = New<rt::SceneObject>("place");
    object->GetTransform()->SetParent(canvas->GetTransform(), false);
    rt::RectTransform::Of(*object).SetSizeDelta({64, 64});
    const auto loader = object->AddComponent<T>();
    loader->loadType = type;
    return loader;
  }
  template <class T = UrlLoader>
  Ref<T> Make(LoadType type, const std::string& url) {
    const auto loader = Make<T>(type);
    loader->url = url;
    return loader;
  }
  // The message of its failure; empty for a success.
  std::string Load(const Ref<LoaderBase>& loader) {
    loop.Run(loader->LoadAsync());
    EXPECT_TRUE(loader->IsDone());
    EXPECT_EQ(bool(loader->GetException()), rt::IsError<LoaderException>(loader->GetException()));
    return loader->GetException() ? rt::MessageOf(loader->GetException()) : "";
  }
  static size_t CountContent(const Ref<LoaderBase>& loader) { return loader->GetTransform()->GetChildCount(); }
  static rt::RectTransform& Content(const Ref<LoaderBase>& loader) {
    return *loader->GetTransform()->GetChild(0)->AsRect();
  }
  static rt::Image Look() { return rt::GraphicsDevice::Get().ReadPixels(rt::GraphicsDevice::Get().GetScreen()); }

  Ref<rt::SceneObject> canvas;
};

TEST_F(Loaders, OfOneUrlShareATextureUntilTheLastIsReset) {
  rt::GraphicsDevice::Get();
  const std::string url = Serve("/red.png", Png());
  for (const Ref<LoaderLiveCachePool>& pool : {Ref<LoaderLiveCachePool>(), LoaderLiveCache::GetPool("pictures")}) {
    const auto first = Make(LoadType::Texture, url), second = Make(LoadType::Sprite, url);
    first->CachePool = second->CachePool = pool;
    first->loadOnStart = second->loadOnStart = true;
    first->options.fillMode = FillMode::Fit;
    ASSERT_TRUE(loop.RunUntil([&] { return first->IsDone() && second->IsDone(); }));
    const Ref<rt::Texture> texture = first->GetComponentInChildren<rt::RawImage>()->GetTexture();
    EXPECT_EQ(second->GetComponentInChildren<rt::UIImage>()->GetSprite()->GetTexture(), texture);
    EXPECT_EQ(Content(second).GetSize(), Vector2(128, 64));

    second->Reset();
    loop.Step();
    EXPECT_EQ(test::ColorAt(Look(), 0.5f, 0.7f), 'R');
    EXPECT_EQ(test::ColorAt(Look(), 0.5f, 0.8f), 'K');
    rt::Destroy(first);
    loop.Pass(0.05);
    EXPECT_EQ(CountContent(first) + CountContent(second), 0);
    EXPECT_EQ(bool(texture), bool(pool));
    LoaderLiveCache::DisposePool(pool);
    loop.Step();
    EXPECT_FALSE(texture);
    if (pool) EXPECT_THROW(pool->Add("a", canvas), rt::ObjectDisposedException);
  }
  EXPECT_EQ(server.GetRequests().size(), 1);
}

TEST_F(Loaders, OfACopiedPlaceShowTheirOwnPictureAlone) {
  const auto first = Make(LoadType::Texture, Serve("/red.png", Png()));
  Load(first);
  const auto copy = rt::Copy(first->GetSceneObject(), canvas->GetTransform())->GetComponent<UrlLoader>();
  const auto picture = copy->GetTransform()->GetChild(0);
  Load(copy);
  loop.Step();
  EXPECT_FALSE(picture);
  EXPECT_EQ(CountContent(first) + CountContent(copy), 2);
  copy->Reset();
  loop.Step();
  EXPECT_EQ(CountContent(first) + CountContent(copy), 1);
}

TEST_F(Loaders, PlaceByFillMode) {
  const auto place = Make<UrlLoader>(LoadType::Texture)->GetTransform();
  place->AsRect()->SetSizeDelta({100, 100});
  auto put = [&](const Ref<rt::Transform>& container, FillMode mode, int width, int height) {
    const LoaderUtil::LoadOptions options{.fillMode = mode, .alignValue = {0, 1}, .sizeScale = {2, 2}};
    const Ref<rt::Texture> texture = New<rt::Texture2D>(width, height);
    const auto& rect = *LoaderUtil::LoadIntoContainer(container, texture, options)->GetTransform()->AsRect();
    const Vector2 corner = rect.GetLocalPosition().XY() + rect.GetRect().Min();
    return rt::Rect{corner.x, corner.y, rect.GetSize().x, rect.GetSize().y};
  };
  EXPECT_EQ(put(place, FillMode::Fill, 20, 10), rt::Rect(-100, -50, 200, 100));
  EXPECT_EQ(put(place, FillMode::Fill, 10, 20), rt::Rect(-50, -100, 100, 200));
  EXPECT_EQ(put(place, FillMode::Fit, 20, 10), rt::Rect(-50, -25, 100, 50));
  EXPECT_EQ(put(place, FillMode::Fit, 10, 20), rt::Rect(-25, -50, 50, 100));
  EXPECT_EQ(put(place, FillMode::Stretch, 20, 10), rt::Rect(-50, -50, 100, 100));
  EXPECT_EQ(put(place, FillMode::Center, 20, 10), rt::Rect(-20, -10, 40, 20));
  EXPECT_EQ(put(place, FillMode::Align, 20, 10), rt::Rect(-50, 30, 40, 20));
  EXPECT_EQ(put(New<rt::SceneObject>()->GetTransform(), FillMode::Center, 20, 10).Size(), Vector2(100, 100));
}

TEST_F(Loaders, KeepTheirContentAsLargeAsItsPlace) {
  auto put = [&](const Ref<rt::SceneObject>& place, FillMode mode, const Ref<rt::SceneObject>& card = nullptr) {
    const LoaderUtil::LoadOptions options{.fillMode = mode};
    const Ref<rt::Texture> square = New<rt::Texture2D>(10, 10);
    return card ? LoaderUtil::LoadIntoContainer(place->GetTransform(), card, true, options)
                : LoaderUtil::LoadIntoContainer(place->GetTransform(), square, options);
  };
  auto sizeOf = [&](const Ref<rt::SceneObject>& content) {
    loop.Step();
    return content->GetTransform()->AsRect()->GetSize();
  };
  const auto stretched = Make<UrlLoader>(LoadType::Texture)->GetSceneObject();
  stretched->GetTransform()->AsRect()->SetAnchors({0, 0}, {1, 1});
  stretched->GetTransform()->AsRect()->SetSizeDelta({0, 0});
  const auto backdrop = put(stretched, FillMode::Fill);
  EXPECT_EQ(sizeOf(backdrop), Vector2(64, 64));
  rt::Screen::Get().width = 128;
  EXPECT_EQ(sizeOf(backdrop), Vector2(128, 128)) << "the phone was turned";

  const auto row = Make<UrlLoader>(LoadType::Texture)->GetSceneObject();
  row->GetTransform()->AsRect()->SetSizeDelta({60, 30});
  row->AddComponent<rt::StackLayout>()->SetAxis(rt::Axis::Horizontal);
  const auto place = Make<UrlLoader>(LoadType::Texture)->GetSceneObject();
  place->GetTransform()->SetParent(row->GetTransform(), false);
  place->AddComponent<rt::LayoutElement>()->SetFlexibleWidth(1);
  EXPECT_EQ(sizeOf(put(place, FillMode::Fit)), Vector2(30, 30)) << "the row sizes its places in the next frame";

  // The panel behind a card is a small picture that is stretched.
  const auto card = New<rt::SceneObject>("card");
  rt::RectTransform::Of(*card).SetSizeDelta({40, 20});
  rt::RectTransform::Of(*card).SetAnchoredPosition({0, 5});
  card->AddComponent<rt::UIImage>()->SetSprite(
      New<rt::Sprite>(New<rt::Texture2D>(9, 9), rt::Rect(), Vector2{0.5f, 0.5f}));
  EXPECT_EQ(sizeOf(put(stretched, FillMode::Center, card)), Vector2(40, 20));
  const auto fitted = put(place, FillMode::Fit, card);
  EXPECT_EQ(sizeOf(fitted), Vector2(60, 30));
  EXPECT_EQ(fitted->GetTransform()->AsRect()->GetAnchoredPosition(), Vector2(0, 5)) << "a template keeps its offset";
  rt::RectTransform::Of(*card).SetAnchors({0, 0}, {1, 1});
  rt::RectTransform::Of(*card).SetSizeDelta({0, 0});
  EXPECT_EQ(sizeOf(put(place, FillMode::Fit, card)), Vector2(60, 30)) << "it was made to stretch";
  card->AddComponent<rt::LayoutElement>()->SetPreferredWidth(20);
  EXPECT_EQ(sizeOf(put(row, FillMode::Fill, card)).x, 20) << "the row gives it its place";
}

TEST_F(Loaders, TakeATemplateFromADownloadedBundle) {
  const std::string url = Serve("/hall.bundle", Bundle());
  const auto ui = Make(LoadType::UIPrefab, url), plain = Make(LoadType::Prefab, url);
  const auto wrong = Make(LoadType::Prefab, url), picture = Make(LoadType::Texture, url);
  ui->locationString = plain->locationString = "card";
  wrong->locationString = "none";
  EXPECT_EQ(Load(ui) + Load(plain), "");
  EXPECT_EQ(Content(ui).GetSize(), Vector2(64, 128));
  EXPECT_EQ(Content(plain).GetSize(), Vector2(30, 60));
  EXPECT_EQ(Load(wrong), "无法从目标AssetBundle中找到名为:none的Prefab");
  EXPECT_NE(Load(picture), "");
}

TEST_F(Loaders, PlayASound) {
  const auto loader = Make<UrlAudioLoader>(LoadType::Audio, Serve("/a.wav", rt::EncodeWav(test::Tone(500, 1))));
  loader->channel = ZQV::Aud::GetChannel("hall.sound");
  EXPECT_EQ(Load(loader), "");
  EXPECT_GT(test::ListenSettled(loop).At(500), 0.9);
  loader->Reset();
  EXPECT_EQ(test::ListenSettled(loop).Peak(), 0);

  loader->playAfterLoaded = false;
  EXPECT_EQ(Load(loader), "");
  EXPECT_EQ(test::ListenSettled(loop).Peak(), 0);
  loader->channel = nullptr;
  loader->PlayAudio();
  EXPECT_GT(test::ListenSettled(loop).At(500), 0.9) << "on the game's channel";
  loader->Reset();
  loop.Step();  // until it has gone, the same sound does not begin again

  const auto authored = New<rt::SceneObject>()->AddComponent<UrlAudioLoader>();
  authored->url = loader->url;
  authored->loadOnStart = true;
  ASSERT_TRUE(loop.RunUntil([&] { return authored->IsDone(); }));
  EXPECT_GT(test::ListenSettled(loop).At(500), 0.9) << "without any code";
}

TEST_F(Loaders, ShowAFilmWithPackedAlphaAndStartItUnlessTheDeviceIsPoor) {
  rt::GraphicsDevice::Get();
  const std::string url = Serve("/ghost.mp4", rt::File::ReadAllBytes(test::GetFilm("ghost")));
  const auto back = Make<UrlLoader>(LoadType::Texture)->GetSceneObject()->AddComponent<rt::UIImage>();
  back->SetColor({0, 0, 1, 1});
  for (auto level : {ZQV::Sys::PerfLevel::Poor, ZQV::Sys::PerfLevel::Average}) {
    ZQV::Sys::GetPerf()->SetPerfLevel(level);
    const auto loader = Make(LoadType::VideoAlpha, url);
    loader->options.fillMode = FillMode::Center;
    loader->options.videoOptions.useParentSize = level == ZQV::Sys::PerfLevel::Average;
    EXPECT_EQ(Load(loader), "");
    const auto player = loader->GetComponentInChildren<rt::MediaPlayer>();
    ASSERT_TRUE(loop.RunUntil([&] { return player->GetFrame() >= 0; }));
    EXPECT_EQ(player->IsPlaying(), level == ZQV::Sys::PerfLevel::Average);
    EXPECT_EQ(Content(loader).GetSize(), Vector2(player->IsPlaying() ? 64 : 128, 64));
    EXPECT_EQ(test::ColorAt(Look(), 0.5f, 0.5f), 'R');
    EXPECT_EQ(test::ColorAt(Look(), 0.5f, 0.9f), 'B');
    loader->Reset();
    loop.Step();
  }
  EXPECT_EQ(rt::AudioOutput::GetVoiceCount(), 0);
}

TEST_F(Loaders, ReportABadFileAndFetchItAnew) {
  const std::tuple<LoadType, rt::Bytes, std::string> kinds[] = {
      {LoadType::Sprite, Png(), "缓存下载错误或文件不是受支持的图片"},
      {LoadType::Prefab, Bundle(), "目标文件可能不是一个有效的AssetBundle:"},
      {LoadType::Video, rt::File::ReadAllBytes(test::GetFilm("silent")), "无法加载视频at path: "},
      {LoadType::Audio, rt::EncodeWav(test::Tone(500, 0.1)), "is no sound"}};
  for (const auto& [type, good, message] : kinds) {
    const std::string path = "/" + rt::EnumName(type), url = server.GetUrl(path);
    const Ref<LoaderBase> loader =
        type == LoadType::Audio ? Ref<LoaderBase>(Make<UrlAudioLoader>(type, url)) : Make(type, url);
    if (const auto each = rt::Cast<UrlLoader>(loader)) each->locationString = "card";
    for (const rt::ByteView bad : {rt::ByteView(""), rt::ByteView("<html>"), rt::ByteView(good.data(), 30),
                                   rt::ByteView(good.data(), good.size() * 2 / 3)}) {
      Serve(path, bad);
      EXPECT_NE(Load(loader).find(message), std::string::npos) << path << bad.size();
      loader->Reset();
    }
    Serve(path, good);
    EXPECT_EQ(Load(loader), "");
  }
  EXPECT_EQ(Load(Make(LoadType::Texture, "")), "url");
  EXPECT_TRUE(Load(Make(LoadType::Texture, server.GetUrl("/none"))).starts_with("[HttpError]"));

  server.Misbehave("/silent", {.stallAfter = 10});
  const auto stalled = Make(LoadType::Texture, Serve("/silent", Png()));
  stalled->Load();
  ASSERT_TRUE(PassUntil([&] { return stalled->IsDone(); }));
  EXPECT_TRUE(stalled->GetException());
}

TEST_F(Loaders, TheQueueKeepsItsLimit) {
  std::vector<Ref<UrlLoader>> loaders;
  for (int i = 0; i < 6; ++i) loaders.push_back(Make(LoadType::Texture, Serve("/" + std::to_string(i), Png())));
  canvas->SetActive(false);
  const auto container = canvas->AddComponent<BasicLoaderQueueContainer>();
  container->operateChildrenLoaders = true;
  container->maxConcurrentCount = 2;
  canvas->SetActive(true);
  server.Misbehave("*", {.delay = 60});
  for (const auto& loader : loaders) loader->Load();
  auto expectAsked = [&](size_t count) {
    EXPECT_TRUE(PassUntil([&] { return server.GetRequests().size() >= count; }));
    EXPECT_FALSE(rt::File::Exists(NimboCaching::GetCachePath(loaders[count]->url) + ".meta"));
  };
  expectAsked(2);
  rt::DestroyImmediate(loaders[0]);
  expectAsked(3);
  loaders[1]->Reset();
  expectAsked(4);

  rt::Cast<BasicLoaderQueue>(container->GetQueueInstance())->Dispose();
  loop.Pass(0.1);
  server.Behave();
  for (size_t i = 1; i < 6; ++i) {
    EXPECT_FALSE(loaders[i]->IsLoading()) << i;
    loaders[i]->Reset();
    loaders[i]->Load();
  }
  for (size_t i = 1; i < 6; ++i) EXPECT_EQ(Load(loaders[i]), "");
  EXPECT_FALSE(log.Contains("错乱"));
}

TEST_F(Loaders, OnObjectsThatWereNeverActiveLetGoOfSlotAndTexture) {
  canvas->SetActive(false);
  const std::string url = Serve("/red.png", Png());
  const auto first = Make(LoadType::Texture, Serve("/other.png", Png())), second = Make(LoadType::Texture, url);
  first->Queue = second->Queue = New<BasicLoaderQueue>();
  first->Load();
  second->Load();
  rt::DestroyImmediate(first->GetSceneObject());
  ASSERT_TRUE(PassUntil([&] { return second->IsDone(); }));
  const Ref<rt::Texture> texture = second->GetComponentInChildren<rt::RawImage>(true)->GetTexture();
  rt::DestroyImmediate(canvas);
  loop.Step();
  EXPECT_FALSE(texture);
}

TEST_F(Loaders, LoadAgainWhereverAResetHasHitThem) {
  const auto queue = New<BasicLoaderQueue>();
  for (LoadType type : {LoadType::Texture, LoadType::Prefab}) {
    bool wasDone = false;
    for (int frames = 0; !wasDone; ++frames) {
      const std::string path = fmt::format("/{}-{}", int(type), frames);
      const auto loader = Make(type, Serve(path, type == LoadType::Texture ? Png() : Bundle()));
      loader->locationString = "card";
      loader->Queue = queue;
      loader->Load();
      for (int frame = 0; frame < frames; ++frame) loop.StepWithWorkers();
      wasDone = loader->IsDone();
      loader->Reset();
      if (frames % 2) ASSERT_TRUE(loop.RunUntil([&] { return !loader->IsLoading(); }));
      EXPECT_EQ(Load(loader), "") << path;
      loop.Step();
      EXPECT_EQ(CountContent(loader), 1) << path;
    }
  }
}

TEST_F(Loaders, ShowWhatTheyWereAskedForLast) {
  std::mt19937 random(7);
  auto below = [&](int count) { return int(random() % count); };
  const auto queue = New<BasicLoaderQueue>();
  const std::string urls[] = {Serve("/0", Png()), Serve("/1", Png())};
  struct Place {
    Ref<UrlLoader> loader;
    bool isWanted = false;
  } places[4];
  for (int round = 0; round < 1000; ++round) {
    SCOPED_TRACE(round);
    Place& place = places[below(4)];
    if (!place.loader) {
      place = {Make(LoadType::Texture, urls[below(2)])};
      place.loader->Queue = queue;
    }
    const auto object = place.loader->GetSceneObject();
    switch (below(5)) {
      case 0:
      case 1:
        place.loader->Load(), place.isWanted = true;
        break;
      case 2:
        place.loader->Reset(), place.isWanted = false;
        break;
      case 3:
        object->SetActive(!object->GetActiveSelf());
        break;
      case 4:
        rt::DestroyImmediate(object), place = {};
        break;
    }
    if (below(2)) loop.StepWithWorkers();
    if (below(10)) continue;
    for (const Place& each : places) {
      if (!each.loader) continue;
      ASSERT_TRUE(loop.RunUntil([&] { return !each.loader->IsLoading(); }));
      ASSERT_FALSE(each.loader->GetException());
      loop.Step();
      ASSERT_EQ(CountContent(each.loader), each.isWanted);
    }
  }
}

TEST_F(Loaders, WhoGivesUpWaitingLeavesTheLoadToTheOthers) {
  const auto loader = Make(LoadType::Texture, Serve("/red.png", Png()));
  loader->Load();
  const auto source = New<rt::CancelSource>();
  const rt::Task<> wait = loader->LoadAsync(source->GetToken());
  source->Cancel();
  ASSERT_TRUE(loop.RunUntil([&] { return wait.IsCompleted(); }));
  EXPECT_EQ(Load(loader), "");
  EXPECT_EQ(CountContent(loader), 1);
}

TEST_F(Loaders, StayEmptyAfterAResetHoweverManyHadAsked) {
  rt::Time::SetTimeScale(0);  // as a game may while it shows an album
  const auto loader = Make(LoadType::Texture, Serve("/red.png", Png()));
  loader->Load();
  const rt::Task<> second = loader->LoadAsync();
  loader->Reset();
  loop.Run(second);
  EXPECT_EQ(CountContent(loader), 0);
  EXPECT_EQ(Load(loader), "");
  EXPECT_EQ(CountContent(loader), 1);
}

TEST_F(Loaders, LoadByAddress) {
  using ::Kestrum::Nimbo::AssetToolkit::CatalogKit;
  const rt::Bytes bundle = Bundle();
  folders.Write("data/hall/hall.bundle", std::string(bundle.begin(), bundle.end()));
  rt::CatalogContent content{.format = rt::CatalogContent::kFormat};
  content.appId = content.id = "hall";
  content.bundles = {{"hall.bundle", "/hall.bundle"}};
  content.assets = {{"card", {"rt.SceneObject"}, "hall.bundle"},
                    {"red.png", {"rt.Texture2D"}, "hall.bundle"},
                    {"red.bytes", {"rt.TextAsset"}, "hall.bundle"},
                    {"bad.bytes", {"rt.TextAsset"}, "hall.bundle"}};
  CatalogKit::StartUp();
  ASSERT_TRUE(
      loop.Run(CatalogKit::LoadCatalogAsync(folders.Write("data/hall/catalog.json", rt::ToJson(content)), "hall")));
  EXPECT_TRUE(Load(Make<AddressableLoader>(LoadType::Prefab)).starts_with("资源加载器未设置"));
  ISubApps::Current = New<Running>();

  for (auto [type, address, width] : {std::tuple{LoadType::UIPrefab, "card", 64},
                                      {LoadType::Texture, "red.png", 128},
                                      {LoadType::Sprite, "red.bytes", 128},
                                      {LoadType::Sprite, "bad.bytes", 0},
                                      {LoadType::Texture, "none.png", 0},
                                      {LoadType::Video, "card", 0}}) {
    const auto loader = Make<AddressableLoader>(type);
    if (type != LoadType::Sprite) loader->SetResourceManager(ZQV::Res::GetOrNewManager("loaders", "hall"));
    loader->locationString = address;
    loader->loadAsBinary = loader->locationString.ends_with(".bytes");
    loader->disposeAssetOnDestroy = true;
    ASSERT_EQ(Load(loader).empty(), width > 0) << address;
    if (width > 0) EXPECT_EQ(Content(loader).GetSize().x, width);
    rt::WeakRef<rt::Texture> texture;
    if (const auto image = loader->GetComponentInChildren<rt::RawImage>()) texture = image->GetTexture();
    loader->Reset();
    loop.Pass(0.1);
    EXPECT_FALSE(texture.Lock());
  }
  ISubApps::Current = nullptr;
  ZQV::Res::ClearEverything();
  CatalogKit::ClearEverything();
  rt::Assets::TearDown();
}

}  // namespace loaders_test
