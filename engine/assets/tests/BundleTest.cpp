/*
 * Packs small sets of files into bundles, opens them and checks what comes out: loaded assets, the
 * references between them, errors for damaged data, and what lives on after unloading or a release
 * of unused assets. The ContentTest fixture writes the files into a temporary folder, packs and
 * loads them, and at the end unloads what a test opened or kept through it. Background requests
 * move on while the test loop runs, though GetAsset on an unfinished request completes it at once.
 * Messages are checked through a LogCapture, which has to exist before the call that logs.
 */
#include "engine/assets/AssetReaders.h"
#include "engine/assets/TextAsset.h"
#include "engine/assets/tests/Content.h"
#include "engine/core/Describe.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/ZipWriter.h"
#include "engine/fonts/Font.h"
#include "engine/graphics/SpriteAtlas.h"
#include "engine/scene/loading/UnusedAssets.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"

namespace asset_tests {

// The asset texts below name these classes as asset_tests.Card and asset_tests.Lamp and set their
// fields by the names given here, so a renamed class or field needs the strings changed too.
RT_CLASS(Card, RT_BASES(rt::DataAsset), RT_FIELD(title), RT_FIELD(picture), RT_FIELD(next));
RT_CLASS(Lamp, RT_BASES(rt::Behaviour), RT_FIELD(sprite), RT_FIELD(spare), RT_FIELD(sameSpare));

using BundleTest = ContentTest;

// Closes everything as soon as it is there.
class LastCard : public Card {
  RT_OBJECT(LastCard)
  void OnEnabled() override {
    // Runs while LoadAsset is still at work on this card, so the bundle disappears underneath its
    // own loader.
    for (const Ref<AssetBundle>& bundle : toUnload) bundle->Unload(true);
  }
  // Static because the loader creates the card and a test has no other way to hand it a bundle.
  // Fill it before the load and clear it afterwards, or the references outlast the test.
  inline static std::vector<Ref<AssetBundle>> toUnload;
};

// Gives back what it has loaded itself.
class Album : public DataAsset {
  RT_OBJECT(Album)
  ~Album() override { std::exchange(more, nullptr)->Close(); }
  // Has to be set before an Album is destroyed, since the destructor calls Close on what it finds
  // here. The exchange empties it first, so no reference is left behind in the static.
  inline static Ref<AssetBundle> more;
};

// Assets point to each other by their path in the bundle, while the material names its shader by
// the name declared inside the shader file. The set holds two kinds of cycle on purpose:
// first.asset and second.asset refer to each other, and lamp.template refers to itself.
const std::vector<std::pair<std::string, std::string>> kHall = {
    {"pictures/lamp.png", MakePng(4, 2)},
    {"texts/rules.txt", "Be kind."},
    {"shaders/glow.shader",
     "shader \"Hall/Glow\"\nproperty color _Color 1 0 0 1\npass \"Draw\"\nvertex:\nvoid main() {}\n"
     "fragment:\nvoid main() {}\n"},
    {"glow.asset", "Material Glow\n  shader: \"Hall/Glow\"\n  textures:\n    _MainTex: @\"pictures/lamp.png\"\n"},
    {"first.asset",
     "asset_tests.Card First\n  title: one\n  picture: @\"pictures/lamp.png\"\n  next: @\"second.asset\"\n"},
    {"second.asset", "asset_tests.Card Second\n  title: two\n  next: @\"first.asset\"\n"},
    {"lamp.template",
     "object Lamp\n  asset_tests.Lamp\n    sprite: @\"pictures/lamp.png\"\n    spare: @\"lamp.template\"\n"
     "    sameSpare: @\"lamp.template\"\n"},
    {"night.scene", "object Moon\n  asset_tests.Lamp\n    sprite: @\"pictures/lamp.png\"\n"},
};

TEST_F(BundleTest, HoldsEveryKindOfAsset) {
  auto files = kHall;
  // The font is read from the system, so this test needs DejaVu Sans installed at this path. With
  // it the bundle has nine names: eight from kHall and this one.
  files.emplace_back("title.ttf", TextOf(File::ReadAllBytes("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf")));
  auto bundle = Open("hall", "hall", files);
  ASSERT_TRUE(bundle);
  EXPECT_EQ(bundle->GetAppId(), "hall");
  EXPECT_EQ(bundle->GetAssetNames().size(), files.size());
  EXPECT_EQ(bundle->LoadAsset<Font>("title.ttf")->GetName(), "title");
  auto texture = bundle->LoadAsset<Texture2D>("pictures/lamp.png");
  ASSERT_TRUE(texture);
  EXPECT_EQ(texture->GetWidth(), 4);
  EXPECT_EQ(texture->GetName(), "lamp");
  EXPECT_EQ(bundle->LoadAsset<Texture>("pictures/lamp.png"), texture) << "an asset is made once";
  // One picture file answers to two types: as Texture2D it is the picture, as Sprite a sprite over
  // the whole of it, here 4 by 2, that shares the same texture object.
  auto sprite = bundle->LoadAsset<Sprite>("pictures/lamp.png");
  EXPECT_EQ(sprite->GetTexture(), texture);
  EXPECT_EQ(sprite->GetRect(), (Rect{0, 0, 4, 2}));
  EXPECT_EQ(bundle->LoadAsset<TextAsset>("texts/rules.txt")->GetText(), "Be kind.");
  auto material = bundle->LoadAsset<Material>("glow.asset");
  EXPECT_EQ(material->GetShader(), bundle->LoadAsset<Shader>("shaders/glow.shader"));
  EXPECT_EQ(material->GetMainTexture(), texture);

  // Assets that refer to each other, and a template to itself.
  auto first = bundle->LoadAsset<Card>("first.asset");
  EXPECT_EQ(first->picture, texture);
  EXPECT_EQ(first->next->title, "two");
  EXPECT_EQ(first->next->next, first);
  auto lamp = bundle->LoadAsset<SceneObject>("lamp.template");
  EXPECT_EQ(lamp->GetComponent<Lamp>()->spare, lamp);
  // Asking a template for a component type gives the component on its object, and a field of that
  // type is filled in the same way from the same path.
  EXPECT_EQ(lamp->GetComponent<Lamp>()->sameSpare, bundle->LoadAsset<Lamp>("lamp.template"));

  // A name that exists but holds another type gives null, and so does a mere beginning of a name.
  EXPECT_FALSE(bundle->LoadAsset<Texture2D>("texts/rules.txt"));
  EXPECT_FALSE(bundle->LoadAsset<Texture2D>("pictures/lam"));
  EXPECT_EQ(bundle->GetAddress(*texture), "pictures/lamp.png");
}

TEST_F(BundleTest, AnAtlasGivesItsSpritesByName) {
  // The list of the atlas starts with an empty entry, which must not disturb the lookup by name.
  // Sprite "0" has its name from the file 0.png, sprite "1" from the first line of its own text.
  auto bundle = Open("hall", "hall",
                     {{"digits/0.png", MakePng(4, 2)},
                      {"digits/1.asset", "Sprite 1\n  texture: @\"digits/0.png\"\n  rect: 2 0 2 2\n"},
                      {"digits.asset", "SpriteAtlas\n  sprites: [none @\"digits/0.png\" @\"digits/1.asset\"]\n"}});
  auto atlas = bundle->LoadAsset<SpriteAtlas>("digits.asset");
  ASSERT_TRUE(atlas);
  EXPECT_EQ(atlas->GetSprite("0")->GetRect(), (Rect{0, 0, 4, 2}));
  // The rect 2 0 2 2 starts at x = 2 and is 2 wide, so it is the right half of the picture that is
  // 4 wide.
  EXPECT_EQ(atlas->GetSprite("1")->GetRect(), (Rect{2, 0, 2, 2}));
  EXPECT_EQ(atlas->GetSprite("1")->GetTexture(), atlas->GetSprite("0")->GetTexture());
  EXPECT_FALSE(atlas->GetSprite("2"));
}

TEST_F(BundleTest, ComesFromAnywhere) {
  for (auto& [path, text] : kHall) app.Write("hall/" + path, text);
  Bytes bytes = PackFolder(app / "hall", "hall");
  std::string file = app.Write("served/hall.bundle", TextOf(bytes));
  // Here base.apk is a plain folder, not an archive, so a jar address has to work for both.
  app.Write("app/base.apk/assets/hall.bundle", TextOf(bytes));
  ZipWriter zip(New<FileStream>(app / "hall#1.apk", FileMode::Create, FileAccess::Write));
  // The flag chooses whether the entry is compressed. The same bundle goes in both ways, because
  // reading it from inside the archive has to work either way.
  zip.Add("assets/plain.bundle", bytes, false);
  zip.Add("assets/packed.bundle", bytes, true);
  for (auto& [path, text] : kHall) zip.Add("assets/hall/" + path, ByteView(text));
  zip.Finish();
  test::HttpServer server(app / "served");

  // The file is called hall#1.apk. In an address a bare # would begin the fragment, so it is
  // written as %23 and must be decoded before the file is opened.
  std::string package = "jar:file://" + (app / "hall%231.apk") + "!/assets/";
  for (const std::string& address :
       {file, "file://" + file, app / "hall", package + "plain.bundle", package + "packed.bundle", package + "hall",
        "jar:file://" + (app / "app/base.apk") + "!/assets/hall.bundle", server.GetUrl("/hall.bundle")}) {
    SCOPED_TRACE(address);
    auto request = AssetBundle::LoadAsync(address);
    ASSERT_TRUE(loop.RunUntil([&] { return request->IsDone(); }));
    // Both bundles of the list exist before the loop body first runs, so each address is open
    // twice at once. Unloading the first must leave the second usable.
    for (const Ref<AssetBundle>& bundle : {request->GetAssetBundle(), AssetBundle::Load(address)}) {
      ASSERT_TRUE(bundle);
      auto lamp = bundle->LoadAsset<Lamp>("lamp.template");
      EXPECT_EQ(lamp->sprite->GetTexture()->GetHeight(), 2);
      bundle->Unload(true);
      // Unload(true) destroys the loaded objects, and a Ref to a destroyed object tests as false
      // although the variable still exists.
      EXPECT_FALSE(lamp);
    }
  }
  // The checksum is passed along as the expected value. One that is off by one has to be refused
  // from a plain file and from both kinds of archive entry, at once as well as in the background.
  uint32_t crc = BundleFile(file, ByteSource::Of(bytes)).GetCrc();
  for (const std::string& address : {file, package + "plain.bundle", package + "packed.bundle"}) {
    LogCapture log;
    EXPECT_TRUE(Keep(AssetBundle::Load(address, crc))) << address;
    EXPECT_FALSE(AssetBundle::Load(address, crc + 1)) << address;
    EXPECT_FALSE(AssetBundle::LoadAsync(address, crc + 1)->GetAssetBundle()) << address;
  }
  auto stream = File::OpenRead(file);
  auto bundle = AssetBundle::Load(stream);
  EXPECT_TRUE(bundle->LoadAsset<Card>("first.asset"));
  bundle->Unload(true);
  EXPECT_FALSE(stream->CanRead()) << "the stream is closed with the bundle";
}

TEST_F(BundleTest, DownloadsAreKept) {
  app.Write("served/hall.bundle", TextOf(PackBundle("hall", {{"a.txt", "rt.TextAsset", {1, 2, 3}}})));
  test::HttpServer server(app / "served");
  std::string url = server.GetUrl("/hall.bundle");
  uint32_t crc = BundleFile("hall", ByteSource::Open(app / "served/hall.bundle")).GetCrc();
  // The second round must be served from the kept copy, so the server sees one request for two
  // loads. Unloading the bundle does not remove that copy.
  for (int i = 0; i < 2; ++i) {
    auto bundle = AssetBundle::Load(url, crc);
    ASSERT_TRUE(bundle);
    bundle->Unload(true);
  }
  EXPECT_EQ(server.GetRequests().size(), 1u);
  AssetBundle::ClearDownloads();
  // With the downloads cleared, the same address and checksum lead to the server again, which
  // makes the second request.
  AssetBundle::Load(url, crc)->Unload(true);
  EXPECT_EQ(server.GetRequests().size(), 2u);

  LogCapture log;
  EXPECT_FALSE(AssetBundle::Load(url, crc + 1));
  EXPECT_TRUE(log.Contains("checksum"));
  EXPECT_FALSE(AssetBundle::Load(server.GetUrl("/none.bundle")));
  EXPECT_TRUE(log.Contains("none.bundle"));
}

TEST_F(BundleTest, ADamagedDownloadIsNotKept) {
  std::string sound = TextOf(PackBundle("hall", {{"a.txt", "rt.TextAsset", {1, 2, 3}}})), damaged = sound;
  damaged.back() ^= 1;  // in the asset: the table and its checksum are whole
  // Taken from the sound bundle. The damaged one carries the same table, so this number alone
  // cannot tell them apart and the asset data has to be checked before the download is kept.
  uint32_t crc = BundleFile("hall", ByteSource::Open(app.Write("hall.bundle", sound))).GetCrc();
  test::HttpServer server;
  std::string url = server.GetUrl("/hall.bundle");

  LogCapture log;
  server.Answer("/hall.bundle", {.body = damaged});
  EXPECT_FALSE(Keep(AssetBundle::Load(url, crc)));
  EXPECT_TRUE(log.Contains(url));
  // The whole cache is searched, so not even a partial file may remain. If one did, the next load
  // from this address could find it instead of the sound answer below.
  EXPECT_TRUE(Directory::GetFiles(AppFolders::GetTemporaryCache(), "*", Directory::Search::AllBelow).empty());
  server.Answer("/hall.bundle", {.body = sound});
  EXPECT_TRUE(Keep(AssetBundle::Load(url, crc))->LoadAsset<TextAsset>("a.txt"));
}

// Whatever a file holds, it is refused or gives assets that are whole.
TEST_F(BundleTest, DamageIsFound) {
  Bytes sound = PackBundle("hall", {{"a.txt", "rt.TextAsset", {1, 2, 3}}, {"b.txt", "rt.TextAsset", {4, 5}}});
  // Two outcomes are allowed: the bundle is refused, or it opens and exactly one of its two assets
  // is missing. A changed byte in the data of a.txt, for example, must still leave b.txt readable.
  // Either way the log has to name the file.
  auto check = [&](const Bytes& bytes) {
    LogCapture log;
    auto bundle = AssetBundle::Load(app.Write("hall.bundle", TextOf(bytes)));
    if (bundle) {
      int missing = !bundle->LoadAsset<TextAsset>("a.txt") + !bundle->LoadAsset<TextAsset>("b.txt");
      // Closed before the next call writes the same path again.
      bundle->Unload(true);
      EXPECT_EQ(missing, 1);
    }
    EXPECT_TRUE(log.Contains("hall.bundle"));
  };
  // Tries each shorter length, from the empty file up to one byte less than the whole.
  for (size_t length = 0; length < sound.size(); ++length) check({sound.begin(), sound.begin() + ptrdiff_t(length)});
  for (size_t i = 0; i < sound.size(); ++i) {
    // Flips the lowest bit, the highest bit and then all bits of the byte. XOR with a value other
    // than zero changes the byte for certain, so no round tests sound data by accident.
    for (uint8_t change : {0x01, 0x80, 0xFF}) {
      Bytes damaged = sound;
      damaged[i] ^= change;
      check(damaged);
    }
  }
}

TEST_F(BundleTest, DamagedAssetsAreNamed) {
  // Each file is packed without complaint, and the faults only show on loading: bytes that are no
  // picture, a template with two root objects, a class that is not registered, and a card whose
  // two references cannot be met.
  auto bundle =
      Open("hall", "hall",
           {{"lamp.png", "no picture"},
            {"two.template", "object A\nobject B\n"},
            {"strange.asset", "hall.Nobody X\n"},
            {"card.asset", "asset_tests.Card X\n  title: good\n  picture: @\"lamp.png\"\n  next: @\"none.asset\"\n"}});
  for (auto& [name, type] : std::initializer_list<std::pair<const char*, const Type&>>{
           {"lamp.png", Texture2D::StaticType()}, {"two.template", SceneObject::StaticType()}}) {
    LogCapture log;
    EXPECT_FALSE(bundle->LoadAsset(name, type));
    EXPECT_TRUE(log.Contains(name)) << name;
    // The failed load before this must not leave anything behind that makes the second attempt
    // succeed. The background request has to finish with an error rather than stay open.
    auto request = bundle->LoadAssetAsync(name, type);
    EXPECT_TRUE(loop.RunUntil([&] { return request->IsDone(); }));
    EXPECT_TRUE(request->GetError());
  }
  EXPECT_FALSE(bundle->LoadAsset<EngineObject>("strange.asset"));
  LogCapture log;
  EXPECT_EQ(bundle->LoadAsset<Card>("card.asset")->title, "good");
  EXPECT_TRUE(log.Contains("card.asset:3")) << "the picture";
  EXPECT_TRUE(log.Contains("card.asset:4")) << "the next card";
}

TEST_F(BundleTest, AssetsOfAnotherClassAndEndlessChainsAreErrors) {
  std::vector<AssetToPack> assets;
  auto add = [&](const std::string& name, const char* type, const std::string& text) {
    assets.push_back({name, type, {text.begin(), text.end()}});
  };
  // The entry is packed as a sprite while its text creates a card, so the type in the table and
  // the type of the object disagree.
  add("wrong", "rt.Sprite", "asset_tests.Card Card\n");
  for (int i = 0; i < 5000; ++i)
    add(std::to_string(i), "asset_tests.Card", "asset_tests.Card Card\n  next: @\"" + std::to_string(i + 1) + "\"\n");
  auto bundle = Keep(AssetBundle::Load(app.Write("hall.bundle", TextOf(PackBundle("hall", assets)))));

  LogCapture log;
  auto request = bundle->LoadAssetAsync<Sprite>("wrong");
  EXPECT_FALSE(request->GetAsset());
  EXPECT_TRUE(log.Contains("hall.bundle: wrong"));
  int length = 0;
  for (auto card = bundle->LoadAsset<Card>("0"); card; card = card->next) ++length;
  // Loading one card loads the next inside it, so a limit on the depth keeps a long chain from
  // using up the stack. Cards 0 to 499 load, card 500 is refused and logged, and card 499 ends the
  // chain with an empty next.
  EXPECT_EQ(length, 500);
  EXPECT_TRUE(log.Contains("hall.bundle: 500"));
}

TEST_F(BundleTest, ReferencesLeadToBundlesOfTheSameApp) {
  // Holds the same path under another app id and is opened first, so a search by path alone could
  // pick the wrong card.
  auto other = Open("other", "town", {{"second.asset", "asset_tests.Card Wrong\n"}});
  auto common = Open("common", "hall", {{"second.asset", "asset_tests.Card Second\n"}});
  auto cards = Open("cards", "hall", {{"first.asset", "asset_tests.Card First\n  next: @\"second.asset\"\n"}});
  auto request = cards->LoadAssetAsync<Card>("first.asset");
  ASSERT_TRUE(loop.RunUntil([&] { return request->IsDone(); }));
  EXPECT_EQ(Cast<Card>(request->GetAsset())->next, common->LoadAsset<Card>("second.asset"));
}

TEST_F(BundleTest, UnloadsWithOrWithoutItsObjects) {
  auto bundle = Open("hall", "hall", kHall);
  auto texture = bundle->LoadAsset<Texture2D>("pictures/lamp.png");
  bundle->Unload(false);
  EXPECT_FALSE(bundle);
  EXPECT_TRUE(texture);
  // The variable still refers to the closed bundle although it tests as false. Calls on it remain
  // possible and give null.
  EXPECT_FALSE(bundle->LoadAsset<Texture2D>("pictures/lamp.png"));
  // The first Unload already let go of the texture, so a later Unload(true) no longer reaches it.
  bundle->Unload(true);
  EXPECT_TRUE(texture);

  // Open wrote the bundle to this path. The new bundle knows nothing of the texture that outlived
  // the old one and makes its own.
  bundle = Keep(AssetBundle::Load(app / "hall.bundle"));
  auto again = bundle->LoadAsset<Texture2D>("pictures/lamp.png");
  EXPECT_NE(again, texture);
  bundle->Unload(true);
  EXPECT_FALSE(again);
}

TEST_F(BundleTest, AnAssetMayUnloadItsBundle) {
  // The card also refers to itself, so the loader has a reference to an unfinished asset in hand
  // when the bundle goes.
  auto bundle = Open("hall", "hall", {{"last.asset", "asset_tests.LastCard Last\n  next: @\"last.asset\"\n"}});
  LogCapture log;
  LastCard::toUnload = {bundle};
  EXPECT_FALSE(bundle->LoadAsset<Card>("last.asset"));
  LastCard::toUnload.clear();
  EXPECT_TRUE(log.Contains("last.asset"));
  EXPECT_FALSE(bundle);
}

TEST_F(BundleTest, LetsGoOfWhatNobodyUses) {
  auto bundle = Open("hall", "hall", kHall);
  // Weak references do not keep the assets alive, so they show what the release removes. The
  // material loaded next holds the same texture.
  WeakRef<Texture2D> texture = bundle->LoadAsset<Texture2D>("pictures/lamp.png");
  WeakRef<TextAsset> text = bundle->LoadAsset<TextAsset>("texts/rules.txt");
  auto material = bundle->LoadAsset<Material>("glow.asset");
  loop.Run(UnusedAssets::ReleaseAsync()->GetTask());
  EXPECT_FALSE(text.IsAlive());
  EXPECT_TRUE(texture.IsAlive()) << "the material holds it";
  EXPECT_EQ(bundle->LoadAsset<Material>("glow.asset"), material);
  material->SetMainTexture(nullptr);
  loop.Run(UnusedAssets::ReleaseAsync()->GetTask());
  EXPECT_FALSE(texture.IsAlive());
  material = nullptr;
  loop.Run(UnusedAssets::ReleaseAsync()->GetTask());
  // The material was dropped and is read anew from the bundle, and it must still find its shader
  // after the releases.
  EXPECT_TRUE(bundle->LoadAsset<Material>("glow.asset")->GetShader()) << "shaders stay";
}

TEST_F(BundleTest, AssetsThatOnlyReferToEachOtherAreUnused) {
  // The cards hold each other through next, so counting references alone would never free them.
  // The ring has to go when a release runs with the bundle open, when the bundle closes, and when
  // a release runs after the bundle closed while a card was still held.
  enum { StaysOpen, Closes, ClosesWhileTheyAreHeld };
  for (int end : {StaysOpen, Closes, ClosesWhileTheyAreHeld}) {
    auto bundle = Open("hall", "hall", kHall);
    auto first = bundle->LoadAsset<Card>("first.asset");
    WeakRef<Card> second = first->next;
    WeakRef<Texture2D> picture = first->picture;
    if (end == ClosesWhileTheyAreHeld) bundle->Close();
    loop.Run(UnusedAssets::ReleaseAsync()->GetTask());
    // A release must spare the whole ring as long as one variable holds any part of it, even if
    // the bundle is closed already.
    EXPECT_EQ(first->next->next, first);
    first = nullptr;
    // The cast gives both branches the type void, which the conditional operator needs here.
    end == Closes ? bundle->Close() : (void)loop.Run(UnusedAssets::ReleaseAsync()->GetTask());
    EXPECT_FALSE(second.IsAlive()) << end;
    EXPECT_FALSE(picture.IsAlive()) << end;
  }
}

TEST_F(BundleTest, AnUnusedAssetMayCloseABundle) {
  auto albums = Open("albums", "albums", {{"a.asset", "asset_tests.Album A\n"}}), more = Open("more", "more", kHall);
  Album::more = more;
  // The results are dropped at the end of this line, so the album and the cards are all unused
  // when the release runs. Destroying the album then closes the second bundle in the middle of
  // that release.
  EXPECT_TRUE(albums->LoadAsset<Album>("a.asset") && more->LoadAsset<Card>("first.asset"));
  loop.Run(UnusedAssets::ReleaseAsync()->GetTask());
  EXPECT_FALSE(more);
}

TEST_F(BundleTest, LoadsAssetsInTheBackground) {
  auto bundle = Open("hall", "hall", kHall);
  auto request = bundle->LoadAssetAsync<Card>("first.asset");
  EXPECT_FALSE(request->IsDone());
  auto early = bundle->LoadAssetAsync<Lamp>("lamp.template");
  auto lamp = Cast<Lamp>(early->GetAsset());
  EXPECT_TRUE(early->IsDone()) << "who cannot wait gets it at once";
  loop.Run(request->GetTask());
  // The finished request and the lamp that overtook it share one texture: loading at once while
  // another load is under way must not make an asset twice.
  EXPECT_EQ(Cast<Card>(request->GetAsset())->picture, lamp->sprite->GetTexture());
  EXPECT_TRUE(bundle->LoadAssetAsync<Card>("first.asset")->IsDone()) << "it is there already";

  LogCapture log;
  auto late = bundle->LoadAssetAsync<Material>("glow.asset");
  // The bundle goes before the loop has run the request, which must still finish, with an error
  // and no asset, so that whoever waits for it is not left hanging.
  bundle->Unload(true);
  loop.Run(late->GetTask());
  EXPECT_FALSE(late->GetAsset());
  EXPECT_TRUE(late->GetError());
}

TEST_F(BundleTest, GivesScenesToTheSceneManager) {
  auto bundle = Open("hall", "hall", kHall);
  // The scene is asked for by its bare name and found as night.scene in the open bundle. Once the
  // bundle is unloaded, the name leads nowhere.
  auto load = SceneManager::LoadSceneAsync("night");
  loop.Run(load->GetTask());
  ASSERT_TRUE(load->GetScene());
  EXPECT_EQ(load->GetScene()->GetPath(), "night.scene");
  EXPECT_TRUE(SceneObject::Find("Moon")->GetComponent<Lamp>()->sprite);
  bundle->Unload(false);
  LogCapture log;
  EXPECT_FALSE(SceneManager::LoadScene("night"));
}

TEST_F(BundleTest, ReadsTypesOfGames) {
  // A reader works in two steps: the first turns the bytes into plain data, the second creates the
  // object and could resolve references. The title is copied into the returned function because a
  // ByteView does not own its bytes. Add comes before Open, since packing already records a type
  // for each file.
  AssetReaders::Add("asset_tests.Card", ".card", [](ByteView bytes, const std::string&) -> PreparedAsset {
    return {[title = std::string(bytes.begin(), bytes.end())](const Ref<AssetResolver>&) -> Ref<EngineObject> {
      auto card = DataAsset::Create<Card>();
      card->title = title;
      return card;
    }};
  });
  auto bundle = Open("hall", "hall", {{"queen.card", "Queen"}});
  EXPECT_EQ(bundle->LoadAsset<Card>("queen.card")->title, "Queen");
  AssetReaders::Add("asset_tests.Card", "", nullptr);
}

// LastCard lists no fields of its own. That last.asset can set next comes from Card, its
// registered base.
RT_CLASS(LastCard, RT_BASES(Card));
RT_CLASS(Album, RT_BASES(rt::DataAsset));

}  // namespace asset_tests
