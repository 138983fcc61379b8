#include <random>

#include "engine/animation/Animator.h"
#include "engine/animation/Director.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/mouse/MouseListener.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "engine/physics/SpringJoint2D.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/RenderPipeline.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/render/TextMesh.h"
#include "engine/render/TrailRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/loading/UnusedAssets.h"
#include "engine/tasks/Waits.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/CanvasScaler.h"
#include "engine/ui/Fitters.h"
#include "engine/ui/HitArea.h"
#include "engine/ui/LayoutElement.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/RectMask.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/StackLayout.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/Handlers.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

// Callbacks and destructors may do anything to anything. Here they do, as the lot falls, and the same lots fall each
// time. KESTRUM_TELL=1 prints who did what, which leads to the cause of a crash.
namespace anything {

using namespace rt;

std::mt19937 lots;
int Draw(int count) { return int(lots() % count); }

class Meddler;
std::vector<WeakRef<SceneObject>> objects;
std::vector<WeakRef<Meddler>> meddlers;
std::vector<Ref<SceneOperation>> loads;
int alive = 0;  // meddlers
int depth = 0;  // of calls inside each other
int calm = 0;   // the higher, the fewer calls do something
bool isOver = true;

void Meddle(const char* where);
// For destructors, which nothing may leave.
void MeddleQuietly(const char* where) {
  try {
    Meddle(where);
  } catch (const InvalidOperationException&) {
  } catch (const std::exception& error) {
    ADD_FAILURE() << error.what();
  }
}

// Does something as it dies, wherever that is.
struct LastWill {
  ~LastWill() { MeddleQuietly("last will"); }
};

// Belongs to a meddler, and refers back to one.
class Secret : public Object {
  RT_OBJECT(Secret)
  Ref<Meddler> subject;
  Ref<Secret> next;
  ~Secret() override { MeddleQuietly("secret"); }
};

using Pointer = Ref<PointerEventData>;
class Meddler : public MouseListener,
                public ISaveCallbacks,
                public CollisionReceiver,
                public TriggerReceiver,
                public CollisionReceiver2D,
                public TriggerReceiver2D,
                public IRendererListener,
                public IPointerEnterHandler,
                public IPointerExitHandler,
                public IPointerDownHandler,
                public IPointerUpHandler,
                public IPointerClickHandler,
                public IInitializePotentialDragHandler,
                public IBeginDragHandler,
                public IDragHandler,
                public IEndDragHandler,
                public IDropHandler,
                public ISelectHandler,
                public IDeselectHandler {
  RT_OBJECT(Meddler)
  Ref<Meddler> friend_;
  Ref<SceneObject> place;
  std::vector<Ref<Secret>> secrets;
  Ref<AuthoredEvent<>> event = New<AuthoredEvent<>>();

  Meddler() { ++alive; }
  ~Meddler() override {
    --alive;
    EXPECT_TRUE(_state == State::New || _state == State::Gone) << "freed without its last calls";
    const Ref<SceneObject>& object = GetSceneObject();
    EXPECT_TRUE(object.IsNull() || object || !GetComponent<Meddler>()) << "there is half an object";
    MeddleQuietly("destructor");
  }

  void Hear() { Meddle("Hear"); }
#define MEDDLES(Call, ...) \
  void Call(__VA_ARGS__) override { Meddle(#Call); }
  MEDDLES(BeforeSave)
  MEDDLES(AfterLoad)
  MEDDLES(OnCollisionEnter, const Ref<Collision>&)
  MEDDLES(OnCollisionStay, const Ref<Collision>&)
  MEDDLES(OnCollisionExit, const Ref<Collision>&)
  MEDDLES(OnTriggerEnter, const Ref<Collider>&)
  MEDDLES(OnTriggerStay, const Ref<Collider>&)
  MEDDLES(OnTriggerExit, const Ref<Collider>&)
  MEDDLES(OnCollisionEnter, const Ref<Collision2D>&)
  MEDDLES(OnCollisionStay, const Ref<Collision2D>&)
  MEDDLES(OnCollisionExit, const Ref<Collision2D>&)
  MEDDLES(OnTriggerEnter, const Ref<Collider2D>&)
  MEDDLES(OnTriggerStay, const Ref<Collider2D>&)
  MEDDLES(OnTriggerExit, const Ref<Collider2D>&)
  MEDDLES(OnWillRender, const Ref<Camera>&)
  MEDDLES(OnVisible, bool)
  MEDDLES(OnPointerEnter, const Pointer&)
  MEDDLES(OnPointerExit, const Pointer&)
  MEDDLES(OnPointerDown, const Pointer&)
  MEDDLES(OnPointerUp, const Pointer&)
  MEDDLES(OnPointerClick, const Pointer&)
  MEDDLES(OnInitializePotentialDrag, const Pointer&)
  MEDDLES(OnBeginDrag, const Pointer&)
  MEDDLES(OnDrag, const Pointer&)
  MEDDLES(OnEndDrag, const Pointer&)
  MEDDLES(OnDrop, const Pointer&)
  MEDDLES(OnSelect, const Ref<BaseEventData>&)
  MEDDLES(OnDeselect, const Ref<BaseEventData>&)
  MEDDLES(OnMouseEnter)
  MEDDLES(OnMouseOver)
  MEDDLES(OnMouseExit)
  MEDDLES(OnMouseDown)
  MEDDLES(OnMouseDrag)
  MEDDLES(OnMouseUp)
  MEDDLES(OnMouseUpAsButton)
#undef MEDDLES
  Routine Wander() {
    auto will = std::make_shared<LastWill>();
    for (int i = Draw(5); i >= 0; --i) {
      Meddle("routine");
      co_yield nullptr;
    }
  }

 private:
  enum class State { New, Off, On, Gone };
  void Go(std::initializer_list<State> from, State to, const char* call) {
    EXPECT_TRUE(std::ranges::count(from, _state)) << call << " in state " << int(_state);
    _state = to;
    Meddle(call);
  }
  void OnAdded() override {
    objects.push_back(GetSceneObject());
    meddlers.push_back(this);
    Meddle("OnAdded");
  }
  void OnCreated() override {
    objects.push_back(GetSceneObject());
    meddlers.push_back(this);
    Go({State::New}, State::Off, "OnCreated");
  }
  void OnEnabled() override { Go({State::Off}, State::On, "OnEnabled"); }
  void OnDisabled() override { Go({State::On}, State::Off, "OnDisabled"); }
  void OnDestroyed() override { Go({State::Off}, State::Gone, "OnDestroyed"); }
  void OnParentChanged() override { Go({State::Off, State::On}, _state, "OnParentChanged"); }
  void OnStarted() override { Go({State::On}, _state, "OnStarted"); }
  void OnPhysicsStep() override { Go({State::On}, _state, "OnPhysicsStep"); }
  void OnFrame() override { Go({State::On}, _state, "OnFrame"); }
  void OnLateFrame() override { Go({State::On}, _state, "OnLateFrame"); }
  void OnImmediateGui() override { Go({State::On}, _state, "OnImmediateGui"); }
  State _state = State::New;
};

Ref<SceneObject> AnyObject() {
  for (int i = 0; i < 5 && !objects.empty(); ++i) {
    if (Ref<SceneObject> object = objects[Draw(objects.size())].Lock()) return object;
  }
  return New<SceneObject>("thing");
}
Ref<Meddler> AnyMeddler() {
  for (int i = 0; i < 5 && !meddlers.empty(); ++i) {
    if (Ref<Meddler> meddler = meddlers[Draw(meddlers.size())].Lock()) return meddler;
  }
  return AnyObject()->AddComponent<Meddler>();
}
Ref<Scene> AnyScene() {
  const std::vector<Ref<Scene>>& scenes = SceneManager::GetScenes();
  return scenes.empty() ? SceneManager::GetActiveScene() : scenes[Draw(scenes.size())];
}
Ref<SceneOperation> AnyLoad() {
  return loads.empty() ? SceneManager::LoadSceneAsync("room") : loads[Draw(loads.size())];
}
LoadSceneMode AnyMode() { return Draw(3) ? LoadSceneMode::Additive : LoadSceneMode::Single; }

const TypeFn kParts[] = {&BoxCollider::StaticType,
                         &SphereCollider::StaticType,
                         &RigidBody::StaticType,
                         &BoxCollider2D::StaticType,
                         &CircleCollider2D::StaticType,
                         &RigidBody2D::StaticType,
                         &SpriteRenderer::StaticType,
                         &Camera::StaticType,
                         &PhysicsRaycaster::StaticType,
                         &Canvas::StaticType,
                         &GraphicRaycaster::StaticType,
                         &CanvasGroup::StaticType,
                         &UIImage::StaticType,
                         &Button::StaticType,
                         &Text::StaticType,
                         &RectMask::StaticType,
                         &ScrollView::StaticType,
                         &StackLayout::StaticType,
                         &Animator::StaticType,
                         &Director::StaticType,
                         &Light::StaticType,
                         &ParticleSystem::StaticType,
                         &TrailRenderer::StaticType,
                         &CanvasScaler::StaticType,
                         &LineRenderer::StaticType,
                         &SkinnedMeshRenderer::StaticType,
                         &TextMesh::StaticType,
                         &RawImage::StaticType,
                         &HitArea::StaticType,
                         &SpringJoint2D::StaticType,
                         &ContentSizeFitter::StaticType,
                         &LayoutElement::StaticType,
                         &AudioSource::StaticType,
                         &EventSystem::StaticType,
                         &StandaloneInputModule::StaticType};
void AddPart(const Ref<SceneObject>& object) {
  Ref<Component> part = object->AddComponent(kParts[Draw(std::size(kParts))]());
  if (auto collider = Cast<Collider>(part)) collider->SetIsTrigger(Draw(2));
  if (auto collider = Cast<Collider2D>(part)) collider->isTrigger = Draw(2);
  if (auto button = Cast<Button>(part)) button->onClick->AddListener([] { Meddle("onClick"); });
}

const std::pair<const char*, void (*)()> kDeeds[] = {
    {"destroys an object", [] { DestroyImmediate(AnyObject()); }},
    {"destroys a component", [] { DestroyImmediate(AnyMeddler()); }},
    {"has an object destroyed", [] { Destroy(AnyObject()); }},
    {"has a component destroyed", [] { Destroy(AnyMeddler()); }},
    {"makes an object",
     [] {
       auto made = New<SceneObject>("made");
       made->AddComponent<Meddler>();
       AddPart(made);
     }},
    {"adds a component", [] { AnyObject()->AddComponent<Meddler>(); }},
    {"adds a part", [] { AddPart(AnyObject()); }},
    {"moves away",
     [] {
       AnyObject()->GetTransform()->SetLocalPosition({Draw(3) * 0.4f, Draw(3) * 0.4f, Draw(2) * 0.4f});
     }},
    {"glides",
     [] {
       Tweens::Move(AnyObject()->GetTransform(), {Draw(3) * 0.4f, 0, 0}, 0.1f)
           ->OnComplete([will = std::make_shared<LastWill>()] { Meddle("onComplete"); })
           ->onKill.Add([] { Meddle("onKill"); });
     }},
    {"ends tweens", [] { Tweens::Kill(AnyObject()->GetTransform(), Draw(2)); }},
    {"copies", [] { Copy(AnyObject(), Draw(2) ? AnyObject()->GetTransform() : nullptr); }},
    {"copies later", [] { CopyAsync(AnyObject(), Draw(2) ? AnyObject()->GetTransform() : nullptr); }},
    {"moves", [] { AnyObject()->GetTransform()->SetParent(Draw(3) ? AnyObject()->GetTransform() : nullptr, Draw(2)); }},
    {"moves back", [] { AnyObject()->GetTransform()->DetachChildren(); }},
    {"reorders", [] { AnyObject()->GetTransform()->SetSiblingIndex(Draw(4)); }},
    {"activates", [] { AnyObject()->SetActive(true); }},
    {"deactivates", [] { AnyObject()->SetActive(false); }},
    {"enables", [] { AnyMeddler()->SetEnabled(true); }},
    {"disables", [] { AnyMeddler()->SetEnabled(false); }},
    {"refers",
     [] {
       Ref<Meddler> one = AnyMeddler(), other = AnyMeddler();
       Ref<SceneObject> place = AnyObject();
       if (!one) return;
       one->friend_ = other;
       one->place = place;
       auto secret = New<Secret>();
       secret->subject = other;
       if (!one->secrets.empty()) secret->next = one->secrets.back();
       one->secrets.push_back(secret);
     }},
    {"listens",
     [] {
       Ref<Meddler> one = AnyMeddler(), other = AnyMeddler();
       if (one) one->event->AddListener([other, will = std::make_shared<LastWill>()] { Meddle("event"); });
     }},
    {"raises", [] { Ref(AnyMeddler()->event)->Invoke(); }},
    {"calls later",
     [] { AnyMeddler()->CallLater([will = std::make_shared<LastWill>()] { Meddle("later call"); }, Draw(3) * 0.02); }},
    {"calls repeatedly",
     [] {
       auto call = [will = std::make_shared<LastWill>()] { Meddle("repeated call"); };
       AnyMeddler()->CallRepeatedly(call, 0, 0.02);
     }},
    {"takes calls back", [] { AnyMeddler()->CancelAllCalls(); }},
    {"starts a routine",
     [] {
       Ref<Meddler> one = AnyMeddler();
       one->StartRoutine(one->Wander());
     }},
    {"stops routines", [] { AnyMeddler()->StopAllRoutines(); }},
    {"sends a message", [] { AnyObject()->SendMessage("Hear"); }},
    {"makes a scene", [] { SceneManager::CreateScene("made"); }},
    {"loads a scene", [] { SceneManager::LoadScene("room", AnyMode()); }},
    {"begins to load a scene",
     [] {
       Ref<SceneOperation> load = SceneManager::LoadSceneAsync("room", AnyMode());
       load->SetAllowActivation(Draw(3));
       load->AddCompleted([](const Ref<AsyncOperation>&) { Meddle("completed"); });
       loads.push_back(load);
     }},
    {"waits for a load", [] { AnyLoad()->WaitForCompletion(); }},
    {"allows a load", [] { AnyLoad()->SetAllowActivation(true); }},
    {"cancels a load", [] { AnyLoad()->Cancel(); }},
    {"unloads a scene", [] { SceneManager::UnloadSceneAsync(AnyScene()); }},
    {"changes the active scene", [] { SceneManager::SetActiveScene(AnyScene()); }},
    {"moves to a scene",
     [] { SceneManager::MoveToScene(AnyObject()->GetTransform()->GetRoot()->GetSceneObject(), AnyScene()); }},
    {"keeps across loads",
     [] { SceneManager::KeepAcrossLoads(AnyObject()->GetTransform()->GetRoot()->GetSceneObject()); }},
    {"releases assets", [] { UnusedAssets::ReleaseAsync(); }},
    {"throws", [] { throw InvalidOperationException("as the lot fell"); }},
};

const bool isTold = std::getenv("KESTRUM_TELL");

void Meddle(const char* where) {
  if (isOver || depth > 5 || Draw(calm + depth * 4)) return;
  // Too many would only be slow.
  const auto& [name, act] = kDeeds[Draw(alive > 60 ? 4 : std::size(kDeeds))];
  if (isTold) fmt::print(stderr, "{:{}}{} {}\n", "", depth * 2, where, name);
  ++depth;
  try {
    act();
  } catch (const ArgumentException&) {
    // A scene that is being unloaded, a destroyed original.
  } catch (...) {
    --depth;
    throw;
  }
  --depth;
}

const char* const kRoom = R"(
object Events
  EventSystem
  StandaloneInputModule
object Eye
  Transform
    localPosition: 0 0 -3
  Camera
  PhysicsRaycaster
object Page
  Canvas
  GraphicRaycaster
  object Picture &picture
    RectTransform
      sizeDelta: 150 100
    UIImage
    anything.Meddler &one
      friend: &two
      secrets:
        - {subject: &one}
object Floor
  BoxCollider
  anything.Meddler &two
    place: &picture
object Ball
  RigidBody
  SphereCollider
  anything.Meddler
object Balloon
  RigidBody2D
  CircleCollider2D
  anything.Meddler
object Wall
  BoxCollider2D
  anything.Meddler
)";

class Rooms : public Object, public SceneProvider {
  RT_LOCAL_OBJECT(Rooms, SceneProvider)
  std::optional<SceneSource> Find(std::string_view name) override {
    if (name != "room") return std::nullopt;
    return SceneSource{"room", "", [] { return std::string(kRoom); }, nullptr};
  }
};

void Play(int seed) {
  if (isTold) fmt::print(stderr, "seed {}\n", seed);
  lots.seed(seed);
  calm = seed % 2 ? 3 : 8;
  TestLoop loop;
  isOver = false;
  SceneManager::AddProvider(New<Rooms>());
  SceneManager::SceneLoaded.Add([](const Ref<Scene>&, LoadSceneMode) { Meddle("SceneLoaded"); });
  SceneManager::SceneUnloaded.Add([](const Ref<Scene>&) { Meddle("SceneUnloaded"); });
  SceneManager::ActiveSceneChanged.Add([](const Ref<Scene>&, const Ref<Scene>&) { Meddle("ActiveSceneChanged"); });
  SceneManager::LoadScene("room");
  for (int i = 0; i < 100; ++i) {
    // How long the reading of a scene takes must not decide what happens.
    while (OutsideWork::GetCount() > 0 && !detail::WaitForPost(1)) {
    }
    InputFeed::MouseMove({float(Draw(256)), float(Draw(256))});
    if (Draw(2)) Draw(2) ? InputFeed::MouseDown(0) : InputFeed::MouseUp(0);
    loop.Step(0.02);
  }
  SceneManager::Reset();
  isOver = true;
  loads.clear();
  loop.StepWithWorkers();
  SceneManager::Reset();
  InputFeed::Reset();
  objects.clear();
  meddlers.clear();
}

TEST(Anything, MayBeDoneToAnythingInEveryCallback) {
  GraphicsDevice::Get();
  Screen::Get().width = Screen::Get().height = 256;
  for (int seed = 0; seed < 16 && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    LogCapture log;
    Play(seed);
    EXPECT_EQ(alive, 0);
    EXPECT_FALSE(log.Contains("NullReferenceException")) << "the engine uses what is gone";
  }
  Screen::Get() = Screen();
}

RT_CLASS(Secret, RT_MARK(rt::Serializable), RT_FIELD(subject), RT_FIELD(next).With(rt::ByReference));
RT_CLASS(Meddler,
         RT_BASES(rt::MouseListener, rt::ISaveCallbacks, rt::CollisionReceiver, rt::TriggerReceiver,
                  rt::CollisionReceiver2D, rt::TriggerReceiver2D, rt::IRendererListener, rt::IPointerEnterHandler,
                  rt::IPointerExitHandler, rt::IPointerDownHandler, rt::IPointerUpHandler, rt::IPointerClickHandler,
                  rt::IInitializePotentialDragHandler, rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler,
                  rt::IDropHandler, rt::ISelectHandler, rt::IDeselectHandler),
         RT_FIELD(friend_).As("friend"), RT_FIELD(place), RT_FIELD(secrets).With(rt::ByReference), RT_FIELD(event),
         RT_METHOD(Hear));

}  // namespace anything
