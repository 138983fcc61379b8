// What games show, play and move: pictures, user interface, sound, animation, 2D physics and tweens, as scripts see
// them.
#include "engine/animation/Animator.h"
#include "engine/animation/SkeletonAnimation.h"
#include "engine/audio/AudioSource.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/graphics/SpriteAtlas.h"
#include "engine/lua/LuaExport.h"
#include "engine/physics/Collision2D.h"
#include "engine/physics/SpringJoint2D.h"
#include "engine/render/Camera.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/render/TextMesh.h"
#include "engine/render/TrailRenderer.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/events/EventData.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/PhysicsRaycaster.h"

namespace rt {
// ---- Pictures

RT_LUA_ENUM(rt::FilterMode);
RT_LUA_ENUM(rt::WrapMode);
RT_LUA_ENUM(rt::TextureFormat);
RT_LUA_ENUM(rt::SpriteMeshType);
RT_LUA(rt::Texture, RT_GETTER(Width).As("width"), RT_GETTER(Height).As("height"),
       RT_PROPERTY(FilterMode).As("filterMode"), RT_PROPERTY(WrapMode).As("wrapMode"));
RT_LUA(rt::Texture2D, RT_EXTENSION(GetPixel, [](Self& self, int x, int y) { return self.GetPixel(x, y); }),
       RT_FUNCTION(FromBytes, [](std::vector<uint8_t> bytes) -> Ref<Texture2D> {
         // The size of 1 by 1 is just a start for LoadImage. When the bytes cannot be loaded, the
         // script gets nil and no error, so it has to check. The bytes may come as a Lua string or
         // as a table of numbers from 0 to 255.
         const auto texture = New<Texture2D>(1, 1);
         return texture->LoadImage(bytes) ? texture : nullptr;
       }));
RT_LUA(rt::RenderTexture);
RT_LUA(rt::Sprite, RT_GETTER(Texture).As("texture"), RT_GETTER(Rect).As("rect"), RT_GETTER(Bounds).As("bounds"),
       RT_FUNCTION(Create,
                   [](Ref<Texture2D> texture, std::optional<Rect> rect, std::optional<Vector2> pivot,
                      std::optional<float> pixelsPerUnit) -> Ref<Sprite> {
                     // nil is a valid reference for LuaState::Read, so a missing texture gets this
                     // far and is refused here.
                     if (!texture) throw ArgumentNullException("texture");
                     // What is left out becomes an empty rectangle, the middle as pivot and 100
                     // pixels per unit. The empty rectangle goes to the Sprite's constructor as it
                     // is.
                     return New<Sprite>(texture, rect.value_or(Rect()), pivot.value_or(Vector2{0.5f, 0.5f}),
                                        pixelsPerUnit.value_or(100));
                   }));
RT_LUA(rt::Material, RT_EXTENSION(GetFloat, [](Self& self, std::string name) { return self.GetFloat(name); }),
       RT_EXTENSION(SetFloat, [](Self& self, std::string name, float value) { self.SetFloat(name, value); }),
       RT_EXTENSION(GetColor, [](Self& self, std::string name) { return self.GetColor(PropertyId(name)); }),
       RT_EXTENSION(SetColor, [](Self& self, std::string name, Color value) { self.SetColor(name, value); }),
       RT_EXTENSION(SetTexture,
                    [](Self& self, std::string name, Ref<Texture> value) { self.SetTexture(name, value); }));
RT_LUA(rt::Renderer);
RT_LUA(rt::SpriteRenderer);
RT_LUA(rt::SpriteAtlas);
RT_LUA(rt::LineRenderer);
RT_LUA(rt::TrailRenderer);
RT_LUA(rt::TextMesh);
RT_LUA(rt::ParticleSystem);
RT_LUA_ENUM(rt::CameraClear);
RT_LUA_ENUM(rt::CameraKind);
RT_LUA_ENUM(rt::OpaqueSort);
// The conversions are listed with the point as their one argument.
RT_LUA(rt::Camera, RT_METHOD(GetMain), RT_CALL(WorldToScreenPoint, Vector3), RT_CALL(ScreenToWorldPoint, Vector3),
       RT_CALL(WorldToViewportPoint, Vector3), RT_CALL(ViewportToWorldPoint, Vector3));

// ---- User interface

RT_LUA(rt::RectTransform, RT_METHOD(SetAnchors), RT_GETTER(Size).As("size"));
RT_LUA_ENUM(rt::CanvasMode);
RT_LUA(rt::Canvas);
RT_LUA(rt::GraphicRaycaster);
RT_LUA(rt::Physics2DRaycaster);
RT_LUA(rt::CanvasGroup);
RT_LUA(rt::Graphic);
RT_LUA_ENUM(rt::TextAnchor);
RT_LUA_ENUM(rt::FontStyle);
RT_LUA(rt::Text);
RT_LUA_ENUM(rt::ImageType);
RT_LUA_ENUM(rt::FillMethod);
// Scripts write type, although the property is called ImageType in C++.
RT_LUA(rt::UIImage, RT_PROPERTY(ImageType).As("type"), RT_PROPERTY(FillMethod).As("fillMethod"));
RT_LUA(rt::RawImage);
RT_LUA(rt::AuthoredEvent<>, RT_METHOD(AddListener), RT_METHOD(RemoveListener), RT_METHOD(RemoveAllListeners),
       RT_METHOD(Invoke));
RT_LUA(rt::Button);
RT_LUA(rt::ScrollView);
RT_LUA_ENUM(rt::PointerButton);
RT_LUA_ENUM(rt::MoveDirection);
RT_LUA(rt::BaseEventData);
RT_LUA(rt::PointerEventData);
RT_LUA(rt::AxisEventData);

// ---- Sound, animation and physics

RT_LUA(rt::AudioClip, RT_GETTER(Length).As("length"));
RT_LUA_ENUM(rt::AudioRolloffMode);
RT_LUA(rt::AudioSource);
RT_LUA_ENUM(rt::AnimatorCullingMode);
RT_LUA(rt::Animator);
RT_LUA(rt::SkeletonTrackEntry);
RT_LUA(rt::SkeletonAnimation, RT_LUA_EVENT(completed));
RT_LUA(rt::Collider2D, RT_METHOD(Contains));
RT_LUA(rt::BoxCollider2D);
RT_LUA(rt::CircleCollider2D);
RT_LUA(rt::PolygonCollider2D);
RT_LUA(rt::EdgeCollider2D);
RT_LUA(rt::SpringJoint2D);
RT_LUA(rt::Collision2D);
RT_LUA_ENUM(rt::BodyKind2D);
RT_LUA_ENUM(rt::Constraints2D);
RT_LUA(rt::RigidBody2D, RT_FIELD(velocity), RT_FIELD(angularVelocity));

// ---- Tweens

namespace {

// Stands for a number or text as the target of tweens.
class TweenId : public Object {
  RT_LOCAL_OBJECT(TweenId)
  explicit TweenId(Box id) : id(std::move(id)) {}
  const Box id;

  // Used both by SetId and by KillId. An id asked for by KillId alone makes a new object that no
  // tween has as its target; it is dropped from the list by a later call.
  static Ref<TweenId> Of(Box id) {
    // One list for the whole process, with weak references, so it keeps no id alive by itself.
    static std::vector<WeakRef<TweenId>> known;
    // To scripts 7 is 7.0.
    if (const int* whole = id.TryGet<int>()) id = double(*whole);
    // Has to run before the search, which uses the locked reference without asking whether it is
    // empty.
    std::erase_if(known, [](const WeakRef<TweenId>& each) { return !each.IsAlive(); });
    for (const WeakRef<TweenId>& each : known) {
      if (Ref<TweenId> found = each.Lock(); found->id == id) return found;
    }
    Ref<TweenId> made = New<TweenId>(id);
    known.push_back(made);
    return made;
  }
};

}  // namespace

// Returns the tween, so that scripts can chain settings in one expression.
#define SETTING(Name, Type) RT_EXTENSION(Name, [](Self& self, Type value) { return Ref<Tween>(self.Name(value)); })
// On when nothing is said; nil is a condition that does not hold.
#define SWITCH(Name)                                                                                                \
  RT_EXTENSION(Name, [](Self& self, std::optional<bool> on) { return Ref<Tween>(self.Name(on.value_or(false))); }), \
      RT_EXTENSION(Name, [](Self& self) { return Ref<Tween>(self.Name()); })
RT_LUA_ENUM(rt::Ease);
RT_LUA_ENUM(rt::LoopType);
RT_LUA_ENUM(rt::RotateMode);
RT_LUA_ENUM(rt::PathType);
// SetId works through SetTarget, so an id and a target share one place on the tween. The settings
// made by SWITCH have two forms: without an argument the engine's default applies, and with nil
// the setting is off.
RT_LUA(rt::Tween, SETTING(SetEase, Ease), SETTING(SetDelay, float), SETTING(SetLoops, int), SWITCH(SetUnscaled),
       SETTING(SetTarget, Ref<Object>), SETTING(SetLink, Ref<SceneObject>), SWITCH(SetRelative),
       SETTING(OnComplete, Action<>),
       RT_EXTENSION(SetId, [](Self& self, Box id) { return Ref<Tween>(self.SetTarget(TweenId::Of(id))); }),
       RT_EXTENSION(SetLoops,
                    [](Self& self, int count, std::optional<LoopType> type) {
                      // A misspelt name in LoopType gives nil in Lua. The optional lets that nil
                      // in, so it is reported here instead of passing for a call without a type.
                      if (!type) throw ArgumentNullException("type");  // a name that there is not
                      return Ref<Tween>(self.SetLoops(count, *type));
                    }),
       RT_LUA_EVENT(onComplete), RT_LUA_EVENT(onKill), RT_METHOD(IsActive), RT_METHOD(IsPaused), RT_METHOD(GetDuration),
       RT_METHOD(GetElapsed), RT_METHOD(Pause), RT_METHOD(Play), RT_METHOD(GoTo), RT_METHOD(Complete), RT_METHOD(Kill),
       RT_EXTENSION(Kill, [](Self& self) { self.Kill(); }));
#undef SWITCH
#undef SETTING
// Returns a TweenSequence rather than a Tween, so a chain can go on with Append and the other
// steps.
#define STEP(Name, Type) RT_EXTENSION(Name, [](Self& self, Type value) { return Ref<TweenSequence>(self.Name(value)); })
RT_LUA(rt::TweenSequence, STEP(Append, Ref<Tween>), STEP(Join, Ref<Tween>), STEP(AppendInterval, float),
       STEP(AppendCallback, Action<>), RT_EXTENSION(Insert, [](Self& self, float seconds, Ref<Tween> tween) {
         // The time comes first and the tween second, as in the engine's own call.
         return Ref<TweenSequence>(self.Insert(seconds, tween));
       }));
#undef STEP

namespace {

// A value of a script that a tween moves. At its end the tween lets go of the script's functions, which often hold it.
template <class T>
class ScriptValue {
 public:
  // The two functions live in one shared block, so copies of this value work on the same pair. nil
  // from a script arrives as an empty delegate and is refused here, before a tween is made.
  ScriptValue(Delegate<T()> get, Delegate<void(T)> set) : _functions(new Functions{std::move(get), std::move(set)}) {
    if (!_functions->get || !_functions->set) throw ArgumentNullException("get or set");
  }
  // After the end of the tween the function is gone, and a late call gets a default value. Set
  // does nothing then.
  T Get() const { return _functions->get ? _functions->get() : T(); }
  void Set(T value) const {
    if (_functions->set) _functions->set(std::move(value));
  }
  // The lambda holds a copy of this value, and so a share of the functions. The ScriptValue in
  // TweenTo and its like is a local that ends before the tween runs.
  Delegate<T()> Getter() const {
    return {[value = *this] { return value.Get(); }};
  }
  Delegate<void(T)> Setter() const {
    return {[value = *this](T to) { value.Set(std::move(to)); }};
  }
  // Must be applied to the tween made from Getter and Setter, as the functions below do. Otherwise
  // a script function that refers to its tween, and the tween that holds the function, could keep
  // each other alive.
  Ref<Tween> MovedBy(Ref<Tween> tween) const {
    // Empties the shared block instead of dropping one share, so the copies inside the getter and
    // the setter lose the functions at once. It captures the block and not this, which is gone by
    // then.
    tween->onKill.Add([functions = _functions] { *functions = {}; });
    return tween;
  }

 private:
  struct Functions {
    Delegate<T()> get;
    Delegate<void(T)> set;
  };
  std::shared_ptr<Functions> _functions;
};

// The pattern for the functions below: wrap the script's functions, which also checks them, build
// the tween from the wrapper, and tie their release to its end through MovedBy.
template <class T>
Ref<Tween> TweenTo(Delegate<T()> get, Delegate<void(T)> set, T end, float duration) {
  const ScriptValue<T> value(std::move(get), std::move(set));
  return value.MovedBy(Tweens::To<T>(value.Getter(), value.Setter(), end, duration));
}

// Moves the rectangle as four numbers, x, y, width and height, and builds it again at each step.
// The end goes through the same lambda, so the order of the numbers agrees on both sides.
Ref<Tween> ToRect(Delegate<Rect()> get, Delegate<void(Rect)> set, Rect end, float duration) {
  const ScriptValue<Rect> value(std::move(get), std::move(set));
  auto numbers = [](Rect rect) { return Vector4{rect.x, rect.y, rect.width, rect.height}; };
  return value.MovedBy(Tweens::To<Vector4>([=] { return numbers(value.Get()); },
                                           [=](Vector4 v) {
                                             value.Set({v.x, v.y, v.z, v.w});
                                           },
                                           numbers(end), duration));
}

// Turns by the shortest way.
Ref<Tween> ToQuaternion(Delegate<Quaternion()> get, Delegate<void(Quaternion)> set, Quaternion end, float duration) {
  const ScriptValue<Quaternion> value(std::move(get), std::move(set));
  // Shared by the two lambdas: the getter writes the rotation at the start and the setter reads
  // it.
  auto start = std::make_shared<Quaternion>();
  // Stores the rotation of the moment and returns 0, so the tween itself just runs from 0 to 1.
  // This needs the tween to ask its getter before the first call of the setter; until then start
  // is a default quaternion.
  auto begin = [=] { return *start = value.Get(), 0.f; };
  // Unclamped, so that an ease which overshoots, say to t = 1.1, turns past the end and comes
  // back.
  return value.MovedBy(Tweens::To<float>(
      begin, [=](float t) { value.Set(SlerpUnclamped(*start, end, t)); }, 1.f, duration));
}

Ref<Tween> TweenPath(Delegate<Vector3()> get, Delegate<void(Vector3)> set, std::vector<Vector3> waypoints,
                     float duration, std::optional<PathType> type) {
  // The waypoints may come as a table of vectors, which LuaState::ReadList has already read.
  // Without a type the path is linear.
  const ScriptValue<Vector3> value(std::move(get), std::move(set));
  return value.MovedBy(
      Tweens::Path(value.Getter(), value.Setter(), std::move(waypoints), duration, type.value_or(PathType::Linear)));
}

Ref<Tween> TweenText(Delegate<std::string()> get, Delegate<void(std::string)> set, std::string end, float duration,
                     std::optional<bool> isRich) {
  const ScriptValue<std::string> value(std::move(get), std::move(set));
  // Text counts as rich when isRich is left out or nil, unlike the flags for which nil means
  // false.
  return value.MovedBy(Tweens::Text(value.Getter(), value.Setter(), std::move(end), duration, isRich.value_or(true)));
}

// Works on the Transform itself, so there are no script functions to wrap or let go. Without
// further arguments it turns the shortest way, in the space of the world.
Ref<Tween> TweenRotation(Ref<Transform> target, Vector3 degrees, float duration, std::optional<RotateMode> mode,
                         std::optional<Space> space) {
  if (!target) throw ArgumentNullException("target");
  return Tweens::Rotate(target, degrees, duration, mode.value_or(RotateMode::Shortest), space.value_or(Space::World));
}

// Starts from the defaults of ShakeSettings and replaces just what the script gave, so they are
// not repeated here. Used by ShakeValue and ShakeBy.
ShakeSettings MakeShake(std::optional<Vector3> strength, std::optional<int> vibrato, std::optional<float> randomness) {
  ShakeSettings settings;
  settings.strength = strength.value_or(settings.strength);
  settings.vibrato = vibrato.value_or(settings.vibrato);
  settings.randomness = randomness.value_or(settings.randomness);
  return settings;
}

Ref<Tween> ShakeValue(Delegate<Vector3()> get, Delegate<void(Vector3)> set, float duration,
                      std::optional<Vector3> strength, std::optional<int> vibrato, std::optional<float> randomness) {
  const ScriptValue<Vector3> value(std::move(get), std::move(set));
  return value.MovedBy(
      Tweens::Shake(value.Getter(), value.Setter(), duration, MakeShake(strength, vibrato, randomness)));
}

using Shake = Ref<Tween> (*)(const Ref<Transform>&, float, ShakeSettings);
// The engine's function is a template argument, so ShakePosition and ShakeRotation share this one
// body. A function used here must have exactly the signature of Shake.
template <Shake Start>
Ref<Tween> ShakeBy(Ref<Transform> target, float duration, std::optional<Vector3> strength, std::optional<int> vibrato,
                   std::optional<float> randomness) {
  if (!target) throw ArgumentNullException("target");
  return Start(target, duration, MakeShake(strength, vibrato, randomness));
}

}  // namespace

// A tween of something that must be there.
#define TWEEN(Name, Target, Type)                                      \
  RT_FUNCTION(Name, [](Ref<Target> target, Type end, float duration) { \
    if (!target) throw ArgumentNullException("target");                \
    return Self::Name(target, end, duration);                          \
  })
// A Lua function fits a delegate of whatever signature, so the overloads of To are told apart by
// the type of end: a number leads to double, a Rect to ToRect. Those of Fade and Tint are told
// apart by the class of the target. nil fits each class, and TWEEN then throws for it.
RT_LUA_FUNCTIONS(rt::Tweens, RT_FUNCTION(To, &TweenTo<double>), RT_FUNCTION(To, &TweenTo<Vector2>),
                 RT_FUNCTION(To, &TweenTo<Vector3>), RT_FUNCTION(To, &TweenTo<Vector4>),
                 RT_FUNCTION(To, &TweenTo<Color>), RT_FUNCTION(To, &ToRect), RT_FUNCTION(To, &ToQuaternion),
                 RT_FUNCTION(Path, &TweenPath), RT_FUNCTION(Text, &TweenText), RT_FUNCTION(Rotate, &TweenRotation),
                 RT_FUNCTION(Shake, &ShakeValue), RT_FUNCTION(ShakePosition, &ShakeBy<&Self::ShakePosition>),
                 RT_FUNCTION(ShakeRotation, &ShakeBy<&Self::ShakeRotation>), TWEEN(Move, Transform, Vector3),
                 TWEEN(LocalMove, Transform, Vector3), TWEEN(Scale, Transform, Vector3),
                 TWEEN(AnchoredMove, RectTransform, Vector2), TWEEN(Fade, Graphic, float),
                 TWEEN(Fade, CanvasGroup, float), TWEEN(Fade, SpriteRenderer, float), TWEEN(Tint, Graphic, Color),
                 TWEEN(Tint, SpriteRenderer, Color),
                 RT_FUNCTION(Jump,
                             [](Ref<Transform> target, Vector3 end, float height, int jumps, float duration,
                                std::optional<Space> space) {
                               if (!target) throw ArgumentNullException("target");
                               // The jump is in the space of the world unless the script names
                               // another.
                               return Self::Jump(target, end, height, jumps, duration, space.value_or(Space::World));
                             }),
                 RT_METHOD(Sequence),
                 RT_FUNCTION(DelayedCall,
                             [](float seconds, Action<> call, std::optional<bool> unscaled) {
                               // nil is read as an empty delegate, so it is refused now, at the
                               // script's own call, rather than when the time is up.
                               if (!call) throw ArgumentNullException("call");
                               // Unscaled when nothing is said, and for nil as well, whereas
                               // SetUnscaled(nil) on a tween switches it off.
                               return Self::DelayedCall(seconds, call, unscaled.value_or(true));
                             }),
                 RT_FUNCTION(KillId, [](Box id) { Self::Kill(TweenId::Of(id)); }), RT_METHOD(IsTweening),
                 RT_METHOD(Kill), RT_FUNCTION(Kill, [](Ref<Object> target) { Self::Kill(target); }), RT_METHOD(Pause),
                 RT_METHOD(Play),
                 RT_FUNCTION(KillAll, [](std::optional<bool> complete) { Self::KillAll(complete.value_or(false)); }));

}  // namespace rt
