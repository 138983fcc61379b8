#pragma once
#include "engine/audio/AudioSource.h"
#include "engine/graphics/SpriteAtlas.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Behaviour.h"
#include "engine/tween/Tweens.h"

// The scene "EndReward", which gives the child coins after a game.
namespace Kestrum::Modules::Science {

// What the host says of the child's coins.
class CroakleRewardBean : public rt::Object {
  RT_OBJECT(CroakleRewardBean)
  int coin = 0;
};

// Counts the child's coins. It shows up to 999 of them, and more as a fixed number of four digits.
class EndRewardCoinView : public rt::Behaviour {
  RT_OBJECT(EndRewardCoinView)
  std::vector<rt::Ref<rt::SpriteRenderer>> listRendererNum;  // the digits from the left; the fourth keeps its sprite
  rt::Ref<rt::SpriteAtlas> atlasNum;                         // has sprites named "0" to "9"
  rt::Ref<rt::SpriteRenderer> rendererBg;
  int coinNum = 0;

  void show() { Swell(nullptr); }
  void hide();
  // Gives the child so many coins, and has the host keep them.
  void addCoinNum(int num);
  // Counts up by one step, and again every tenth of a second.
  void addNum();

 protected:
  void OnCreated() override;

 private:
  void Draw();
  void ShowSlots(int count);
  // Swells for a moment; the call is made at its height.
  void Swell(rt::Action<> atTop);
};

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
  void PlayAnim(int coins, PlayAnimCallback callback);

 protected:
  void OnDestroyed() override;

 private:
  void PlayVoice();
  // Tells whether no coins were paid today yet, and keeps the day.
  static bool IsNewDay();
  void OnContentArrived();
  void ShowRibbons();
  void Breathe();
  void ShowCoins();
  void FlyCoin(int index, rt::Vector3 position);
  void CallIn(float seconds, void (EndRewardLayer::*call)());
  void CompleteVoice();
  void CompleteCoins();
  void CheckComplete();
  void Complete();

  PlayAnimCallback cb;
  rt::WeakRef<rt::Tween> seqBreath;
  int coinNum = 3;
  bool voiceComplete = false, addCoinComplete = false;
};

// Plays the layer, and then ends the game.
class EndRewardScene : public rt::Behaviour {
  RT_OBJECT(EndRewardScene)
  rt::Ref<EndRewardLayer> layer;

  void RewardComplete();

 protected:
  void OnStarted() override;
};

}  // namespace Kestrum::Modules::Science
