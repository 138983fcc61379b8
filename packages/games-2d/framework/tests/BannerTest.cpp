#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/physics/Collider2D.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "games-2d/framework/AdMoveLimit.h"
#include "games-2d/framework/DataStatisticsUtilities.h"
#include "games-2d/framework/FalseBannerAdHelper.h"
#include "games-2d/framework/Global.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/KeepPicture.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Framework {
namespace {

using Statistics = Utilities::DataStatisticsUtilities;

TEST(DataStatisticsUtilities, SendsToBothStatistics) {
  rt::TestLoop loop;
  rt::LogCapture log;
  const auto host = rt::New<rt::ScriptedHost>();
  rt::HostApp::Set(host);
  auto take = [&] {
    std::string calls;
    for (const auto& call : host->GetCalls()) {
      if (call.route != "util/getAge4Umeng") calls += call.route.substr(9) + call.arguments;
    }
    host->ClearCalls();
    return calls;
  };
  Statistics::SendDataStatistics("id", "name", "", "b");
  EXPECT_EQ(take(), "");
  Statistics::SendDataStatistics("id", "name", "a", "");
  EXPECT_EQ(take(), R"(sendEventUMengWithAge{"eventName":"id","eventDescription":"a"})"
                    R"(zephraRecordEvent{"var1":"id","var2":"a"})");
  Statistics::ENABLED_DS_UMENG = false;
  Statistics::SendDataStatistics("id", "name", "a", "b");
  EXPECT_EQ(take(), R"(zephraRecordEvent{"var1":"id","var2":"a","var3":"b"})");
  Statistics::RecordEvent("id", "", "b");
  Statistics::StartTrackMap("id", "", 5);
  EXPECT_EQ(take(), R"(zephraRecordEvent{"var1":"id"})");
  Statistics::StartTrackMap("id", "x", rt::OrderedMap<std::string, int>{{"n", 5}});
  EXPECT_EQ(take(), R"(zephraStartTrackMap{"var1":"id","var2":"x","json":"{\"n\":5}"})");

  EXPECT_EQ(Statistics::GetAge4Umeng(), -1);
  host->Answer("util/getAge4Umeng", "6");
  EXPECT_EQ(Statistics::GetAge4Umeng(), 6);
  Statistics::ENABLED_DS_UMENG = Statistics::ENABLE_ADB_LOG = true;
  log.Clear();
  Statistics::SendDataStatistics("id", "why", "a", "b");
  EXPECT_TRUE(log.Contains("UmengWriteToLocal:id,why,a,b,友盟"));
  EXPECT_TRUE(log.Contains("UmengWriteToLocal:id,a,b,经分"));
  rt::HostApp::Set(nullptr);
}

struct BannerTest : testing::Test {
  BannerTest() {
    rt::Screen::Get().width = 800;
    rt::Screen::Get().height = 600;
  }
  ~BannerTest() override {
    rt::SceneManager::Reset();
    rt::Screen::Get() = {};
  }
  rt::TestLoop loop;
  rt::LogCapture log;
};

TEST_F(BannerTest, DevelopersSeeTheLatestEvents) {
  Statistics::ENABLED_EI_EXPERIENCE = true;
  for (int i = 0; i < 25; ++i) Statistics::ShowExpericeTip("event" + std::to_string(i), "点击");
  const rt::Ref<rt::Transform> lines = Statistics::ExpericeTip->Find("Content");
  ASSERT_EQ(lines->GetChildCount(), Statistics::MAX_EXPERICE_TIP_COUNT);
  EXPECT_EQ(lines->GetChild(0)->GetName(), "5");
  EXPECT_EQ(lines->GetChild(19)->GetComponent<rt::Text>()->GetText(), "24 - 事件名: event24, 明细: 点击.");
  rt::GraphicsDevice::Get();
  loop.Step();
  test::KeepPicture(rt::GraphicsDevice::Get().ReadPixels(rt::TargetId::CameraTarget()), "statistics-lines");
  rt::SceneManager::LoadScene("__Empty__");
  EXPECT_TRUE(lines);
}

TEST_F(BannerTest, DevelopersSeeWhereItWouldBe) {
  using Modules::EventListener::CustomEventListener;
  const auto canvas = rt::New<rt::SceneObject>("Canvas"), root = rt::New<rt::SceneObject>("UIRoot");
  root->GetTransform()->SetParent(canvas->GetTransform());
  auto tell = [&](const char* text) {
    CustomEventListener::DispatchEvent("BANNER_SHOW_FALSE", text);
    loop.Step();
    return root->GetTransform()->GetChildCount();
  };
  auto silent = rt::New<Utilities::FalseBannerAdHelper>(false);
  silent->AddFalseBannerListener();
  EXPECT_EQ(tell("1"), 0);
  auto helper = rt::New<Utilities::FalseBannerAdHelper>(true);
  helper->AddFalseBannerListener();
  EXPECT_EQ(tell(""), 1);
  EXPECT_TRUE(helper->GetHasBanner());
  EXPECT_NEAR(root->GetTransform()->GetChild(0)->GetLocalPosition().y, 400, 1);
  EXPECT_EQ(tell("1"), 1);
  EXPECT_EQ(tell("0"), 0);
  EXPECT_FALSE(helper->GetHasBanner());
  helper->RemoveFalseBannerListener();
  EXPECT_EQ(tell("1"), 0);
}

TEST_F(BannerTest, ObjectsStayClearOfIt) {
  const auto eye = rt::New<rt::SceneObject>("eye");
  eye->SetTag("MainCamera");
  auto camera = eye->AddComponent<rt::Camera>();
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(3);  // a unit is 100 pixels
  auto limit = rt::New<rt::SceneObject>("thing")->AddComponent<Tools::AdMoveLimit>();
  auto place = [&](float x, float y) {
    limit->SetPosition(x, y);
    const rt::Vector3 at = limit->GetTransform()->GetPosition();
    return std::pair(std::round(at.x * 100) / 100, std::round(at.y * 100) / 100);
  };
  using P = std::pair<float, float>;
  EXPECT_EQ(place(9, 9), P(9, 9));  // not started
  limit->GetTransform()->SetPosition({0, 0, -2});  // in front of the others
  limit->marginBottom = 50;
  limit->Init(false);
  limit->GetSceneObject()->SetActive(false);  // hidden before its step
  limit->GetSceneObject()->SetActive(true);
  for (int i = 0; i < 3; ++i) loop.Step();
  EXPECT_EQ(place(9, 9), P(3.5f, 2.5f));
  EXPECT_EQ(place(0, -9), P(0, -2));
  EXPECT_EQ(limit->GetTransform()->GetPosition().z, -2);
  rt::Screen::Get().SetResolution(1200, 600);
  EXPECT_EQ(place(9, 9), P(5.5f, 2.5f)) << "unfolded";
  rt::Screen::Get().SetResolution(800, 600);

  App::ShownBanner::hasAd = true;
  EXPECT_EQ(place(0, 9), P(0, 1.66f));
  limit->isLimitRect = false;  // room beside the banner: it is 642 pixels wide
  limit->size = {0.5f, 0.5f};
  limit->InitRect(false);
  EXPECT_EQ(limit->GetLimitArea().size(), 3u);
  EXPECT_EQ(place(-3.6f, 2.3f), P(-3.6f, 2.3f));
  EXPECT_EQ(place(0, 2.3f), P(0, 1.91f));

  // A collider's own size and place count, unless it is to be ignored.
  App::ShownBanner::hasAd = false;
  limit->size = rt::Vector2::One();
  auto collider = limit->GetSceneObject()->AddComponent<rt::BoxCollider2D>();
  collider->size = {2, 2};
  collider->offset = {1, 0};
  limit->InitRect(false);
  EXPECT_EQ(place(9, 9), P(2, 2));
  eye->GetTransform()->SetPosition({20, 0, 0});
  EXPECT_EQ(place(29, 9), P(22, 2)) << "the world scrolls";
  eye->GetTransform()->SetPosition({});
  limit->InitRect(true);
  EXPECT_EQ(place(9, 9), P(3.5f, 2.5f));
}

}  // namespace
}  // namespace Kestrum::Framework
