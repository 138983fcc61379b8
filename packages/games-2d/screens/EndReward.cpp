#include "engine/audio/AudioSource.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/graphics/SpriteAtlas.h"
#include "engine/math/Random.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Copy.h"
#include "engine/text/DateTime.h"
#include "engine/tween/Tweens.h"
#include "games-2d/boot/SubManager.h"
#include "games-2d/screens/UIUtil.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/prefs/Preferences.h"

// The scene "EndReward", which gives the child coins after a game.
namespace Kestrum::Modules::Science {
namespace {

using Native::NativeProtocol;
using rt::Ease;
using rt::Ref;
using rt::Tweens;
using rt::Vector3;

Ref<rt::Tween> Eased(const Ref<rt::Tween>& tween) {
  tween->SetEase(Ease::OutSine);
  return tween;
}

Ref<rt::Tween> ScaleTo(const Ref<rt::Transform>& transform, Vector3 scale, float seconds) {
  return Eased(Tweens::Scale(transform, scale, seconds));
}

void Play(const Ref<rt::AudioSource>& source) {
  if (source) source->Play();
}

void Show(const Ref<rt::SceneObject>& object, bool isShown = true) {
  if (object) object->SetActive(isShown);
}

}  // namespace

// What the host says of the child's coins.
class CroakleRewardBean : public rt::Object {
  RT_OBJECT(CroakleRewardBean)
  int coin = 0;
};
RT_CLASS(CroakleRewardBean, RT_FIELD(coin));

// Counts the child's coins. It shows up to 999 of them, and more as a fixed number of four digits.
class EndRewardCoinView : public rt::Behaviour {
  RT_OBJECT(EndRewardCoinView)
  std::vector<rt::Ref<rt::SpriteRenderer>> listRendererNum;  // the digits from the left; the fourth keeps its sprite
  rt::Ref<rt::SpriteAtlas> atlasNum;                         // has sprites named "0" to "9"
  rt::Ref<rt::SpriteRenderer> rendererBg;
  int coinNum = 0;

  void show() { Swell(nullptr); }
  void hide() { GetTransform()->SetLocalScale({}); }

  // Gives the child so many coins, and has the host keep them.
  void addCoinNum(int num) {
    const int course = App::SubManager::GetInstance()->courseIndex;
    const std::string description = course == 0 ? "完成主课" : "完成副课" + std::to_string(course);
    rt::Log(rt::Format("====addCoinNum:{0} = {1}", num, description));
    NativeProtocol::changeCroakleCoin(num, description);
    Swell([self = rt::WeakRef(this), num] {
      const auto view = self.Lock();
      if (!view) return;
      view->coinNum += num;
      view->Draw();
    });
  }

  // Counts up by one step, and again every tenth of a second.
  void addNum() {
    coinNum += coinNum < 11 ? 1 : coinNum <= 100 ? 3 : 33;
    Draw();
    CallLater({rt::WeakRef(this), &EndRewardCoinView::addNum}, 0.1);
  }

 private:
  void OnCreated() override {
    const float x = UIUtil::GetRelativeAspect() > 1 ? UIUtil::GetXOffset() - 0.445f : 0;
    GetTransform()->SetLocalPosition({-4.46f - x, -0.5f * UIUtil::GetYOffset() - 2.44f, 0});
    const auto answer = NativeProtocol::getCroakleRewardCoin();
    const auto bean = answer ? answer->To<Ref<CroakleRewardBean>>() : nullptr;
    if (bean && bean->coin > 0) coinNum = bean->coin;
    Draw();
    hide();
  }

  void Draw() {
    const std::string digits = std::to_string(std::clamp(coinNum, 0, 999));
    ShowSlots(coinNum >= 1000 ? 4 : int(digits.size()));
    for (size_t i = 0; i < std::min(digits.size(), listRendererNum.size()); ++i)
      listRendererNum[i]->sprite = atlasNum ? atlasNum->GetSprite(digits.substr(i, 1)) : nullptr;
  }

  void ShowSlots(int count) {
    if (rendererBg && rendererBg->sprite) {
      const Vector3 size = rendererBg->sprite->GetBounds().GetSize();
      rendererBg->GetTransform()->SetLocalScale({(float(count) * 0.2f + 3.8f) / size.x, 2.4f / size.y, 1});
    }
    for (int i = 0; i < int(listRendererNum.size()); ++i) Show(listRendererNum[i]->GetSceneObject(), i < count);
  }

  // Swells for a moment; the call is made at its height.
  void Swell(rt::Action<> atTop) {
    const auto steps = Tweens::Sequence();
    steps->SetEase(Ease::OutSine);
    steps->Append(Tweens::Scale(GetTransform(), Vector3::One() * 0.36f, 0.25f));
    if (atTop) steps->AppendCallback(std::move(atTop));
    steps->Append(Tweens::Scale(GetTransform(), Vector3::One() * 0.3f, 0.15f));
  }
};
RT_CLASS(EndRewardCoinView, RT_BASES(rt::Behaviour), RT_FIELD(listRendererNum), RT_FIELD(atlasNum),
         RT_FIELD(rendererBg), RT_FIELD(coinNum).With(rt::NotSerialized), RT_METHOD(addNum));

class EndRewardLayer : public rt::Behaviour {
  RT_OBJECT(EndRewardLayer)
  using PlayAnimCallback = rt::Action<>;
  std::vector<rt::Ref<rt::AudioClip>> listClip;  // one of these is spoken
  rt::Ref<rt::AudioClip> clipGetCoin;            // or this, for the first coins of a day
  rt::Ref<rt::AudioSource> sourceVoice, sourceRoleIn, sourceShowRibbons, sourceGetCoin, sourceCoinFly;
  rt::Ref<rt::SceneObject> objContent, objLight, objLightRing;
  rt::Ref<EndRewardCoinView> coinView;
  rt::Ref<rt::SceneObject> objLeftRibbon, objRightRibbon;
  rt::Ref<rt::SceneObject> prefabCoin;

  // Calls back once, when all is said and the coins have arrived.
  void PlayAnim(int coins, PlayAnimCallback callback) {
    coinNum = coins;
    cb = std::move(callback);
    voiceComplete = addCoinComplete = false;
    PlayVoice();
    Play(sourceRoleIn);
    if (!objContent) return OnContentArrived();
    const auto& content = objContent->GetTransform();
    const Vector3 place = content->GetLocalPosition();
    const auto arrival = Eased(Tweens::LocalMove(content, {0, place.y, place.z}, 0.5f));
    arrival->OnComplete({rt::WeakRef(this), &EndRewardLayer::OnContentArrived});
  }

 private:
  void OnDestroyed() override {
    cb = nullptr;
    if (const auto breath = seqBreath.Lock(); breath && breath->IsActive()) breath->Kill();
  }

  void PlayVoice() {
    Ref<rt::AudioClip> clip;
    if (coinNum > 0 && IsNewDay())
      clip = clipGetCoin;
    else if (!listClip.empty())
      clip = listClip[rt::Random::Range(0, int(listClip.size()))];
    if (sourceVoice && clip) {
      sourceVoice->SetClip(clip);
      sourceVoice->Play();
    }
    CallIn((clip ? clip->GetLength() : 0) + 0.1f, &EndRewardLayer::CompleteVoice);
  }

  // Tells whether no coins were paid today yet, and keeps the day.
  static bool IsNewDay() {
    const rt::DateTime now = rt::DateTime::Now();
    const std::string today = std::to_string(now.GetYear() * 10000 + now.GetMonth() * 100 + now.GetDay());
    const auto preferences = Prefs::Preferences::GetPreferences("_GLOBAL_/_GLOBAL_");
    const std::string last = preferences->GetString("CORE_REWARD_DAY", "-1");
    rt::Log("=====isNewDay:" + today + " " + last);
    if (today == last) return false;
    preferences->SetString("CORE_REWARD_DAY", today);
    preferences->Save();
    return true;
  }

  void OnContentArrived() {
    Show(objLight);
    ShowRibbons();
    Breathe();
    if (coinNum > 0)
      ShowCoins();
    else
      CallIn(0.1f, &EndRewardLayer::CompleteCoins);
  }

  void ShowRibbons() {
    const float width = UIUtil::getScreenWidth() / 2 + 1, height = UIUtil::GetScreenHeight() / 2 + 1;
    if (objLeftRibbon) objLeftRibbon->GetTransform()->SetLocalPosition({-width, -height, 0});
    if (objRightRibbon) objRightRibbon->GetTransform()->SetLocalPosition({width, -height, 0});
    Show(objLeftRibbon);
    Show(objRightRibbon);
    Play(sourceShowRibbons);
  }

  void Breathe() {
    if (!objContent) return;
    const auto& content = objContent->GetTransform();
    auto rise = [&](float by) {
      const auto move = Eased(Tweens::LocalMove(content, {0, by, 0}, 1));
      move->SetRelative();
      return move;
    };
    const auto breath = Tweens::Sequence();
    breath->Append(ScaleTo(content, Vector3::One() * 0.76f, 1))->Join(rise(0.05f));
    breath->Append(ScaleTo(content, Vector3::One() * 0.75f, 1))->Join(rise(-0.05f));
    breath->SetLoops(-1);
    seqBreath = rt::Ref<rt::Tween>(breath);
  }

  void ShowCoins() {
    static const std::vector<Vector3> two = {{-0.75f, -1.45f, 0}, {0.75f, -1.45f, 0}};
    static const std::vector<Vector3> three = {{-1.15f, -1.31f, 0}, {0, -1.55f, 0}, {1.15f, -1.31f, 0}};
    const std::vector<Vector3>& places = coinNum == 2 ? two : three;
    Play(sourceGetCoin);
    coinNum = std::min(coinNum, int(places.size()));
    for (int i = 0; i < coinNum; ++i) FlyCoin(i, places[i]);
  }

  void FlyCoin(int index, Vector3 position) {
    const auto coin = rt::Copy(prefabCoin, GetTransform());
    const auto& place = coin->GetTransform();
    coin->SetActive(true);
    place->SetLocalPosition(position);
    place->SetLocalScale({});
    const bool isLast = index == coinNum - 1;
    const Vector3 target = coinView ? coinView->GetTransform()->GetPosition() : position;

    const auto squash = Tweens::Sequence();
    squash->Append(Tweens::Scale(place, {0.8f, 1.2f, 1}, 0.2f));
    squash->Append(Tweens::Scale(place, {1.2f, 0.8f, 1}, 0.2f));
    squash->Append(Tweens::Scale(place, Vector3::One(), 0.1f));

    const auto way = Tweens::Sequence();
    const float start = float(index) * 0.2f;
    way->Insert(start, squash);
    way->Insert(start, Tweens::Jump(place, position, 0.88f, 1, 0.4f, rt::Space::Self));
    // All leave together.
    const float leave = start + 0.4f + float(coinNum - index) * 0.2f + 1.4f;
    way->AppendInterval(leave - way->GetDuration());
    way->AppendCallback([self = rt::WeakRef(this), isLast] {
      const auto layer = self.Lock();
      if (!layer) return;
      if (isLast && layer->coinView) layer->coinView->show();
      Play(layer->sourceCoinFly);
    });
    way->Append(Tweens::Jump(place, target, 0.6f, 1, 0.3f, rt::Space::Self));
    way->Join(Tweens::Scale(place, Vector3::One() * 0.2f, 0.3f));
    way->SetEase(Ease::OutSine);
    way->OnComplete([self = rt::WeakRef(this), coin, isLast] {
      rt::Destroy(coin);
      const auto layer = self.Lock();
      if (!layer || !isLast) return;
      if (layer->coinView) layer->coinView->addCoinNum(layer->coinNum);
      layer->CallIn(0.5f, &EndRewardLayer::CompleteCoins);
    });
  }

  void CallIn(float seconds, void (EndRewardLayer::*call)()) {
    Tweens::DelayedCall(seconds, {rt::WeakRef(this), call}, false)->SetTarget(this);
  }

  void CompleteVoice() {
    voiceComplete = true;
    CheckComplete();
  }

  void CompleteCoins() {
    addCoinComplete = true;
    CheckComplete();
  }

  void CheckComplete() {
    if (!voiceComplete || !addCoinComplete) return;
    Show(objLightRing, false);
    CallIn(0.05f, &EndRewardLayer::Complete);
  }

  void Complete() {
    if (const auto callback = std::exchange(cb, nullptr)) callback();
  }

  PlayAnimCallback cb;
  rt::WeakRef<rt::Tween> seqBreath;
  int coinNum = 3;
  bool voiceComplete = false, addCoinComplete = false;
};
RT_CLASS(EndRewardLayer, RT_BASES(rt::Behaviour), RT_FIELD(listClip), RT_FIELD(clipGetCoin), RT_FIELD(sourceVoice),
         RT_FIELD(sourceRoleIn), RT_FIELD(sourceShowRibbons), RT_FIELD(sourceGetCoin), RT_FIELD(sourceCoinFly),
         RT_FIELD(objContent), RT_FIELD(objLight), RT_FIELD(objLightRing), RT_FIELD(coinView), RT_FIELD(objLeftRibbon),
         RT_FIELD(objRightRibbon), RT_FIELD(prefabCoin));

// Plays the layer, and then ends the game.
class EndRewardScene : public rt::Behaviour {
  RT_OBJECT(EndRewardScene)
  rt::Ref<EndRewardLayer> layer;

  void RewardComplete() {
    rt::Log("===== EndReward complete");
    App::SubManager::GetInstance()->realGameComplete();
  }

 private:
  void OnStarted() override {
    const auto game = App::SubManager::GetInstance();
    const int coins = game->hasClickSkipButton ? 0 : game->courseIndex == 0 ? 3 : 2;
    rt::Log("===== EndReward get coin:" + std::to_string(coins));
    layer->PlayAnim(coins, {rt::WeakRef(this), &EndRewardScene::RewardComplete});
  }
};
RT_CLASS(EndRewardScene, RT_BASES(rt::Behaviour), RT_FIELD(layer));

}  // namespace Kestrum::Modules::Science
