#include "engine/graphics/Texture2D.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Canvas.h"
#include "play/story-plus/routines/CoroutineManage.h"
#include "play/story-plus/routines/Delays.h"
#include "play/story-plus/tools/MaskStoryAnswerTool.h"
#include "play/story-plus/tools/MaskStoryPictureBookTool.h"
#include "play/story-plus/tools/VnAutoSetMonoData.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::StoryPlus {

namespace {

using Later = DeLayWantToExtenSion;

class ToolsTest : public testing::Test {
 protected:
  ~ToolsTest() override { rt::SceneManager::Reset(); }
  rt::TestLoop loop;
  rt::LogCapture log;
  int calls = 0;
  const rt::Action<> count = [this] { ++calls; };
};

rt::Ref<MaskStoryPictureBookTool> MakeBook(int pages) {
  const auto book = rt::New<rt::SceneObject>()->AddComponent<MaskStoryPictureBookTool>();
  book->pictureBookMeshRender = book->GetSceneObject()->AddComponent<rt::MeshRenderer>();
  book->pictureBookMeshRender->SetSharedMaterial(rt::New<rt::Material>(rt::Shader::Find("Solid/Color")));
  while (pages-- > 0)
    book->pictureBookInteracts.emplace_back(rt::New<PictureBookInteract>())->Interact = rt::New<rt::SceneObject>();
  return book;
}

rt::Routine Spell(std::string word, rt::Action<char> say) {
  for (char letter : word) {
    say(letter);
    co_yield nullptr;
  }
}

TEST_F(ToolsTest, ATaskPausesStopsAndBeginsAnewWithOneDriver) {
  std::string said;
  const auto task = CoroutineTask::SetCoroutineTask(
      ResetFun(&Spell, "Spell"), "abcdef", [&](char c) { said += c; }, "", false);
  const auto step = [&](int frames) {
    while (frames-- > 0) loop.Step();
    return std::exchange(said, "");
  };
  EXPECT_EQ(task->taskName + step(2), "Spell");
  task->Start();
  task->Start();
  EXPECT_EQ(step(2), "ab");
  task->Pause();
  EXPECT_EQ(step(2), "");
  task->Start(true);
  EXPECT_EQ(step(3), "abc");
  task->Stop();
  task->Start();
  EXPECT_EQ(step(1), "d");
  EXPECT_EQ(step(4), "ef");
  EXPECT_TRUE(!task->GetRunning() && CrossSceneCorotineManage::GetIns()->RunningCo.empty());
  CrossSceneCorotineManage::DestoryThis();
  Later::InvokeWaitForSeconds(0.5f, count);
  loop.Pass(1);
  EXPECT_EQ(calls, 1) << "the next manager runs what begins in the frame in which the old one ends";
  EXPECT_THROW(task->Start(), rt::InvalidOperationException);
}

TEST_F(ToolsTest, ATaskMayRestartItselfAndOneThatThrowsEnds) {
  rt::Ref<CoroutineTask> task;
  task = Later::InvokeWaitForSeconds(1, [&] {
    if (++calls == 3) throw rt::InvalidOperationException("enough");
    task->Start(true);
  });
  loop.Pass(2.5);
  EXPECT_EQ(calls, 2);
  loop.Pass(3);
  EXPECT_TRUE(calls == 3 && !task->GetRunning() && log.Contains("enough"));
}

TEST_F(ToolsTest, TasksLiveAsLongAsTheirManagersAndWhatTheyAreBoundTo) {
  const auto lamp = rt::New<rt::SceneObject>("Lamp");
  const auto bound = Later::DontDestoryInvokeRepeating(count, 1)->AddMonoHideAndShowLife(lamp)->AddMonoLife(lamp);
  const auto unlit = rt::New<rt::SceneObject>("Unlit"), late = rt::New<rt::SceneObject>("Late");
  for (const auto& object : {unlit, late}) object->SetActive(false);
  const auto ofUnlit = Later::DontDestoryInvokeRepeating(nullptr, 1)->AddMonoLife(unlit);
  Later::InvokeWaitForSeconds(0.1f, [late] { late->SetActive(true); })->AddMonoHideAndShowLife(late);
  const auto lasting = Later::DontDestoryInvokeRepeating(nullptr, 1);
  const auto first = SingleSceneCorotineManage::GetIns();
  const auto shared = CrossSceneCorotineManage::GetIns();
  const auto side = rt::SceneManager::CreateScene("side");
  rt::SceneManager::SetActiveScene(side);
  const auto ofSide = Later::DontDestoryInvokeRepeating(nullptr, 1)->AddActiveSceneLife();
  EXPECT_EQ(SingleSceneCorotineManage::GetIns()->GetName(), "side--协程管理器");
  loop.Pass(1.5);
  lamp->SetActive(false);
  loop.Pass(3);
  EXPECT_EQ(calls, 2);
  lamp->SetActive(true);
  rt::Destroy(unlit);
  rt::SceneManager::UnloadSceneAsync(side);
  loop.Pass(0.5);
  EXPECT_TRUE(calls == 3 && !ofSide->GetRunning() && SingleSceneCorotineManage::GetIns() == first);
  EXPECT_TRUE(!ofUnlit->GetRunning() && late->GetActiveSelf());

  const auto kept = DontDestorySceneCorotineManage::GetIns();
  rt::SceneManager::LoadScene("__Empty__");
  loop.Pass(2);
  EXPECT_TRUE(calls == 3 && !bound->GetRunning() && !first && !shared);
  EXPECT_EQ(kept->RunningCo, std::vector{lasting});
  const auto next = CrossSceneCorotineManage::GetIns();
  DontDestorySceneCorotineManage::DestoryThis();
  loop.Step();
  EXPECT_TRUE(!kept && CrossSceneCorotineManage::GetIns() == next);
}

TEST_F(ToolsTest, DelaysCountTheTimeAndTheCallsThatTheyAreToldTo) {
  const auto host = CrossSceneCorotineManage::GetIns();
  for (int times : {0, 3}) ScriptComponentExtension::InvokeRepeatingWaitForSeconds(host, count, 0.1f, times);
  loop.Pass(1);
  EXPECT_EQ(std::exchange(calls, 0), 3);

  rt::Time::SetTimeScale(0);
  Later::DelayToDo(0.5f, count);
  Later::DelayToDo(
      0.5f, [] { ADD_FAILURE(); }, true);
  const auto chain = MaskTwixtExtension::DelayInvoke(0.2f, count);
  for (float seconds : {0.4f, 0.8f}) MaskTwixtExtension::DelayInvoke(chain, seconds, count);
  loop.Pass(0.6);
  MaskTwixtExtension::KillTween(chain);
  loop.Pass(1);
  EXPECT_EQ(calls, 3);
  rt::Time::SetTimeScale(1);
}

TEST_F(ToolsTest, AnswerCardsEndTheirEffectsOnTime) {
  using Tool = MaskStoryAnswerTool;
  const auto front = rt::New<rt::SceneObject>()->GetTransform(), back = rt::New<rt::SceneObject>()->GetTransform();
  const auto canvas = rt::New<rt::SceneObject>()->GetTransform();
  canvas->SetEulerAngles({0, 50, 0});
  for (const auto& card : {front, back}) card->SetParent(canvas, false);
  const auto lasts = [&](double seconds) {
    loop.Pass(seconds - 0.05);
    const int early = calls;
    loop.Pass(0.12);
    return early == 0 && std::exchange(calls, 0) == 1 && back->GetLocalScale() == rt::Vector3::One();
  };
  Tool::PictureOverTurn(front, back, count);
  EXPECT_TRUE(lasts(0.4));
  EXPECT_NEAR(Dot(back->GetForward(), canvas->GetForward()), 1, 1e-4f);
  EXPECT_NEAR(Dot(front->GetForward(), canvas->GetForward()), 0, 1e-4f);
  back->SetLocalScale({});
  Tool::ErrorPictureOverTurn(front, back, count, 5);
  EXPECT_FALSE(back->GetSceneObject()->GetActiveSelf());
  EXPECT_TRUE(lasts(1.5) && back->GetSceneObject()->GetActiveSelf());
  Tool::ChoosePictureShow(back, count);
  EXPECT_TRUE(lasts(0.5));
  Tool::QuestionFreamShow(back, count);
  EXPECT_TRUE(lasts(1));
}

TEST_F(ToolsTest, ACardThatIsTurnedBackHalfWayShowsItsFrontAlone) {
  for (double seconds : {0.1, 0.3}) {
    const auto front = rt::New<rt::SceneObject>()->GetTransform(), back = rt::New<rt::SceneObject>()->GetTransform();
    MaskStoryAnswerTool::PictureOverTurn(front, back, count);
    loop.Pass(seconds);
    MaskStoryAnswerTool::PictureOverTurn(back, front, count);
    loop.Pass(0.5);
    EXPECT_EQ(std::exchange(calls, 0), 2);
    EXPECT_NEAR(back->GetEulerAngles().y - front->GetEulerAngles().y, 90, 0.1) << seconds;
  }
}

TEST_F(ToolsTest, AnImpatientChildTurnsTwoPagesOneAfterTheOther) {
  const auto book = MakeBook(3);
  const auto page = book->pictureBookInteracts[1];
  page->NeedInstantiate = true;
  page->Interact->SetActive(false);
  book->PageChangeNext(count);
  loop.Pass(0.6);
  book->PageChangeNext(count);
  EXPECT_TRUE(calls == 1 && book->InteractIndex == 2);
  EXPECT_TRUE(page->Interact->GetActiveSelf()) << "only its template is hidden";
  loop.Pass(0.9);
  EXPECT_TRUE(calls == 1 && book->CurpageAngleValue > 0.8f);
  loop.Pass(0.2);
  EXPECT_TRUE(calls == 2 && book->InteractIndex == 3);
}

TEST_F(ToolsTest, APageThatTurnsItselfIsNotSkippedByAnImpatientChild) {
  const auto book = MakeBook(4);
  book->PageChangeNext([&] { book->PageChangeNext(count); });
  loop.Pass(0.6);
  book->PageChangeNext(count);
  EXPECT_TRUE(calls == 0 && book->InteractIndex == 2);
  loop.Pass(1.1);
  EXPECT_TRUE(calls == 2 && book->InteractIndex == 3);
  // The last page is told to begin before it is drawn, and goes by itself, too.
  const auto last = book->pictureBookInteracts[3];
  const auto picture = rt::New<rt::Texture2D>(1, 1);
  last->StartAc = [&] {
    EXPECT_EQ(book->InteractIndex, 3);
    last->InteractTexture = picture;
  };
  book->PageChangeNext([&] { book->PageChangeNext(); });
  loop.Pass(1.1);
  EXPECT_EQ(book->pictureBookMeshRender->GetMaterial()->GetTexture(book->PageOneName), picture);
  loop.Pass(1.1);
  EXPECT_FALSE(book->pictureBookMeshRender->GetSceneObject()->GetActiveSelf());
}

TEST_F(ToolsTest, APageBringsAnElementToItsPlaceOnTheCanvas) {
  const auto book = MakeBook(1);
  const auto canvas = rt::New<rt::SceneObject>()->AddComponent<rt::Canvas>();
  canvas->GetTransform()->SetPosition({320, 180, 0});
  book->InteractParent = canvas->GetTransform();
  book->InteractIndex = 0;
  const auto& sticker = book->pictureBookInteracts[0]->Interact;
  sticker->AddComponent<rt::RectTransform>()->SetAnchoredPosition({100, 50});
  book->NextPage();
  EXPECT_EQ(sticker->GetTransform()->GetPosition() - canvas->GetTransform()->GetPosition(), rt::Vector3(100, 50, 0));

  const auto window = MakeBook(1);
  window->InteractParent = canvas->GetTransform();
  window->InteractIndex = 0;
  const auto own = window->pictureBookInteracts[0]->Interact->AddComponent<rt::Canvas>();
  own->SetMode(rt::CanvasMode::World);
  own->GetTransform()->SetPosition({5, 1, -2});
  window->NextPage();
  EXPECT_EQ(own->GetTransform()->GetPosition(), rt::Vector3(5, 1, -2)) << "a canvas of its own stands in the world";
}

TEST_F(ToolsTest, AuthoredValuesAreReadAndWrittenByNameInTheirOwnType) {
  using Kind = VnAutoSetMonoDataEnum;
  const auto original = rt::New<rt::SceneObject>()->AddComponent<VnAutoSetMonoData>();
  for (const auto& [key, kind] : {std::pair{"lives", Kind::Int}, {"picture", Kind::Texture}, {"unlisted", Kind::Int}})
    original->LabelAllSceneObjects.emplace_back(key).vnAutoSetMonoDataEnum = kind;
  original->LabelName = {"lives", "picture"};
  original->LabellAllSceneObjectSList.emplace_back("speeds", Kind::Float).VnObjectDataList[0].vnFloatData.Value = 2;
  original->LabellAllSceneObjectSList[0].VnObjectDataList.emplace_back().vnFloatData.Value = 5;  // of its list's kind
  original->LabelNameList = {"speeds"};
  original->SetValue("lives", 3);

  const auto data = rt::Copy(original);
  EXPECT_EQ(data->GetValue("lives"), rt::Box(3));
  EXPECT_THROW(data->SetValue("lives", 3.0f), rt::InvalidCastException);
  EXPECT_THROW(data->SetValue("picture", data), rt::InvalidCastException);
  const auto picture = rt::New<rt::Texture2D>(1, 1);
  data->SetValue("picture", picture);
  EXPECT_EQ(data->GetValue("picture").GetObject(), picture.Get());
  data->SetValue("picture", nullptr);
  EXPECT_FALSE(data->GetValue("picture").GetObject());
  EXPECT_EQ(data->GetValueList<float>("speeds"), (std::vector{2.0f, 5.0f}));
  EXPECT_THROW(data->GetValueList<int>("speeds"), rt::InvalidCastException);
  EXPECT_EQ(VnAutoSetMonoData::VnObjectDataTwo(Kind(20)).GetValueType() +
                VnAutoSetMonoData::VnObjectDataTwo(Kind(21)).GetValueType(),
            "Vector3类型不存在");

  data->DeleValue("lives");
  data->DeleValue("unlisted");
  EXPECT_EQ(data->LabelAllSceneObjects.size(), 2u);
  data->SetValue("unlisted", 1);
  EXPECT_TRUE(data->GetValue("lives").IsEmpty() && !data->GetListValue("lives"));
  EXPECT_EQ(log.Lines(rt::LogType::Error),
            (std::vector<std::string>{"unlisted：写入的时候,得不到对应的物体", "lives：得不到对应的物体",
                                      "lives：得不到对应的集合"}));
}

}  // namespace

}  // namespace Kestrum::Nimbo::StoryPlus
