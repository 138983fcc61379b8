/*
 * Tests of the singletons, the scheduler, the object pools and the ciphers, each driven through
 * its public calls. The tests of the Base2D fixture advance time by hand with loop.Step, so timer
 * and destruction results depend on the exact number and size of the steps. Many tasks and
 * components append letters or words to a string, and comparing that string checks order and count
 * at once. The cipher tests need no scene, and compare bytes, sizes and exceptions.
 */
#include <gtest/gtest.h>

#include "engine/crypto/Cipher.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/base/Scheduler.h"
#include "services-2d/base/Singleton.h"
#include "services-2d/base/pool/ParticlePool.h"
#include "services-2d/base/pool/SceneObjectPool.h"
#include "services-2d/base/security/Cryptography.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Framework::Base {
namespace {

using Schedulers::Scheduler;
using Security::ESecurity;
using Security::Cryptography::CryptographCache;
using Xxtea = Security::Cryptography::XxteaCryptograph;

// Writes its life cycle into a string, so that a missing, repeated or misplaced call shows up in
// the comparison.
class Hub : public Singleton::MonoSingleton<Hub> {
  RT_LOCAL_OBJECT(Hub, rt::Behaviour)
  void Init() override { calls += "init "; }
  void Dispose() override { calls += "dispose "; }
  std::string calls;
};

class Plain : public Singleton::Singleton<Plain> {
  RT_LOCAL_OBJECT(Plain)
  bool Init() override { return ++inits; }
  // Plain::Release must not come through here; if it did, the test would fail.
  void Dispose() override { ADD_FAILURE(); }
  int inits = 0;
};

struct Base2D : testing::Test {
  // A destructor's body runs before the members are destroyed, so the scenes are reset while the
  // loop and the log capture still exist.
  ~Base2D() override { rt::SceneManager::Reset(); }
  rt::TestLoop loop;
  rt::LogCapture log;
};

TEST_F(Base2D, SingletonsLiveUnderBootAndAreMadeAfreshAfterTheirEnd) {
  EXPECT_FALSE(Hub::HasInstance());
  rt::New<rt::SceneObject>("Boot");  // a game's, which goes with its scene
  auto hub = Hub::GetInstance();
  auto tool = Tools::CoroutineTool::GetInstance();
  // The load takes away the game's own Boot, so the paths below can only find the root that
  // carries the singletons.
  rt::SceneManager::LoadScene("__Empty__");
  EXPECT_EQ(rt::SceneObject::Find("/Boot/Hub"), hub->GetSceneObject());
  EXPECT_EQ(tool->GetTransform()->GetParent(), hub->GetTransform()->GetParent());

  hub->DestroySelf();
  EXPECT_EQ(hub->calls, "init dispose ");
  EXPECT_FALSE(Hub::HasInstance());
  // Asked for before the step in which the old object goes, so the end of the old one must not
  // take the new one with it.
  auto next = Hub::GetInstance();
  loop.Step();
  EXPECT_FALSE(hub);
  EXPECT_TRUE(next);

  auto plain = Plain::GetInstance();
  EXPECT_EQ(Plain::GetInstance()->inits, 1);
  Plain::Release();
  EXPECT_NE(Plain::GetInstance(), plain);
}

TEST_F(Base2D, TheFirstPlacedComponentIsTheInstance) {
  auto first = rt::New<rt::SceneObject>("first")->AddComponent<Hub>();
  auto second = rt::New<rt::SceneObject>("second")->AddComponent<Hub>();
  rt::SceneManager::LoadScene("__Empty__");
  EXPECT_EQ(Hub::GetInstance(), first);
  EXPECT_TRUE(second);
  // The second component is initialised too and is not disposed of, although it never becomes the
  // instance.
  EXPECT_EQ(second->calls, "init ");
  EXPECT_FALSE(rt::SceneObject::Find("Boot"));
}

TEST_F(Base2D, TimersRunByTheirCountsAfterTheUpdateEvent) {
  auto scheduler = Scheduler::GetInstance();
  std::string seen;
  rt::Action<> frame = [&] { seen += '.'; };
  scheduler->AddUpdateEvent(frame);
  auto once = scheduler->Wait(0.5f, [&] { seen += 'o'; });
  scheduler->Wait(0.5f, 2, [&] { seen += 't'; });
  auto endless = scheduler->Repeat(0.75f, [&] { seen += 'e'; });
  // Neither runs anything nor stops the others; its only trace is the single error line expected
  // below.
  scheduler->Wait(0.25f, 0, nullptr);
  for (int i = 0; i < 6; ++i) loop.Step(0.25);
  // Step by step this is ".", ".ot", ".e", ".t", "." and ".e": o at 0.5 s, t at 0.5 and 1.0, e at
  // 0.75 and 1.5. The dot comes first in each step because the update event precedes the timers.
  // The exchange also empties the string for the second half.
  EXPECT_EQ(std::exchange(seen, ""), "..ot.e.t..e");
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);

  scheduler->Stop(endless);
  scheduler->ReStart(once);
  scheduler->RemoveUpdateEvent(frame);
  for (int i = 0; i < 6; ++i) loop.Step(0.25);
  // Only the restarted timer is left: t has used up its two runs, and e and the dots were taken
  // out.
  EXPECT_EQ(seen, "o");
}

TEST_F(Base2D, ATaskMayRestartItsTimer) {
  auto scheduler = Scheduler::GetInstance();
  int runs = 0;
  // Declared before the task, which captures it by reference and reads it only when it runs, after
  // the assignment.
  rt::Ref<Schedulers::Timer> timer;
  timer = scheduler->Wait(0.5f, [&] {
    if (++runs < 3) scheduler->ReStart(timer);
  });
  // Two steps make up one delay of 0.5 s. The third run does not restart the timer, so the fourth
  // round still counts 3.
  for (int wanted : {1, 2, 3, 3}) {
    loop.Step(0.25);
    loop.Step(0.25);
    EXPECT_EQ(runs, wanted);
  }
}

TEST_F(Base2D, TasksMayStopAndAddTimersWithoutEndingOrHangingTheWalk) {
  auto scheduler = Scheduler::GetInstance();
  std::string seen;
  rt::Ref<Schedulers::Timer> victim;
  // Captures itself by reference in order to queue itself again, so it must outlive the step.
  rt::Action<> again = [&] {
    seen += 'a';
    scheduler->Wait(0, again);
  };
  // Added before its victim, and therefore run first; no v may appear even though both are due in
  // the same step.
  scheduler->Wait(0, [&] { scheduler->Stop(victim); });
  victim = scheduler->Wait(0, [&] { seen += 'v'; });
  scheduler->Wait(0, again);
  scheduler->Wait(0, again);
  loop.Step();
  // Two timers that each add a successor without delay give four runs, and then the step ends.
  EXPECT_EQ(seen, "aaaa");
}

TEST_F(Base2D, SceneObjectsComeBackLastFirstAndReset) {
  auto parent = rt::New<rt::SceneObject>("tips")->GetTransform();
  auto pool =
      rt::New<Pool::SceneObjectPool>(rt::New<Factory::SceneObjectFactory>(rt::New<rt::SceneObject>("tip"), parent));
  pool->Prewarm(1);
  // Has no effect after the first Prewarm: otherwise the parent would have at least five children
  // below, not three.
  pool->Prewarm(5);
  auto members = pool->Request(3);
  EXPECT_EQ(parent->GetChildCount(), 3);
  members[1]->GetTransform()->SetPosition({1, 2, 3});
  pool->IsRest = true;
  pool->Return(members);
  pool->Destroy(members[2]);
  // The members went back in the order 0, 1, 2. With 2 destroyed, 1 is the last one returned that
  // is left.
  EXPECT_EQ(pool->Request(), members[1]);
  EXPECT_EQ(members[1]->GetName(), "SceneObject");
  EXPECT_FALSE(members[1]->GetActiveSelf());
  EXPECT_EQ(members[1]->GetTransform()->GetPosition(), rt::Vector3());
  members[0]->DestroyImmediate();
  // The pool must pass over the member that was destroyed behind its back and still hand out a
  // live object.
  EXPECT_TRUE(pool->Request());

  pool->OnDisable();
  pool->SetFactory(nullptr);
  EXPECT_THROW(pool->Request(), rt::NullReferenceException);
}

TEST_F(Base2D, ComponentsAreParkedUnderARootThatIsMadeAgainWhenLost) {
  auto pool = rt::New<Pool::Example::ParticlePool>();
  pool->SetFactory(rt::New<Pool::Example::ParticleFactory>());
  pool->SetParent(rt::New<rt::SceneObject>("effects")->GetTransform());
  pool->Prewarm(2);
  // Destroys the parking root together with the prewarmed emitters, so the request must make both
  // again.
  rt::SceneObject::Find("/effects/ParticlePool")->DestroyImmediate();
  auto emitter = pool->Request();
  EXPECT_TRUE(emitter->IsActiveAndEnabled());
  EXPECT_EQ(emitter->GetTransform()->GetParent()->GetSceneObject(), rt::SceneObject::Find("/effects/ParticlePool"));
  pool->OnDisable();
  loop.Step();
  EXPECT_FALSE(emitter);

  rt::New<rt::SceneObject>()->AddComponent<Pool::Example::PoolTester>();
  loop.Step();
  EXPECT_EQ(rt::SceneManager::FindComponents<rt::ParticleSystem>().size(), 10u);
  // Sixty steps of 0.3 s are 18 s, by which time the tester's ten particle systems must be gone.
  for (int i = 0; i < 60; ++i) loop.Step(0.3);
  EXPECT_EQ(rt::SceneManager::FindComponents<rt::ParticleSystem>().size(), 0u);
}

TEST(Xxtea, GivesThePublishedVectors) {
  // The well-known sample of the form with a length word.
  const char* text = "Hello World! 你好，中国！";
  // The text has 31 bytes in UTF-8, which fill 8 words; with the length word that is 36 bytes, or
  // 48 Base64 characters.
  EXPECT_EQ(Xxtea::EncryptToBase64String(text, "1234567890"), "QncB1C0rHQoZ1eRiPM4dsZtRi9pNrp7sqvX76cFXvrrIHXL6");
  EXPECT_EQ(Xxtea::DecryptBase64StringToString("QncB1C0rHQoZ1eRiPM4dsZtRi9pNrp7sqvX76cFXvrrIHXL6", "1234567890"), text);
}

TEST(Xxtea, TakesBackEveryLengthAndRefusesWhatItDidNotMake) {
  for (size_t length = 0; length < 70; ++length) {
    const rt::Bytes plain = rt::RandomBytes(length);
    const rt::Bytes cipher = CryptographCache::GetEncryptor(ESecurity::XXtea)->Encrypt(plain);
    // Data is rounded up to whole words of 4 bytes and one word is added for the length: 5 bytes
    // give 4 * (2 + 1) = 12. Empty data stays empty.
    EXPECT_EQ(cipher.size(), length ? 4 * ((length + 3) / 4 + 1) : 0);
    // Only the first 16 bytes of a key count, so the tail must make no difference.
    EXPECT_EQ(Xxtea::Decrypt(cipher, std::string("qazj") + std::string(12, '\0') + "cut off"), plain);
  }
  // A lone length word of zero is valid and means empty data, which differs from none.
  EXPECT_EQ(Xxtea::Decrypt(rt::FromHex("00000000"), "k"), rt::Bytes());
  // One byte is not a whole word. The other two are huge lengths in little-endian order;
  // 0xfffffffd plus 3 wraps to 0 in 32 bits, so rounding up must not let it pass.
  for (const char* word : {"01", "ffffffff", "fdffffff"}) EXPECT_FALSE(Xxtea::Decrypt(rt::FromHex(word), "k"));
  EXPECT_THROW(Xxtea::DecryptToString(Xxtea::Encrypt("text", "k"), "other"), rt::ArgumentNullException);
}

TEST(CryptographCache, KeepsOneCipherPerLevel) {
  EXPECT_FALSE(CryptographCache::GetEncryptor(ESecurity::None));
  auto encryptor = CryptographCache::GetEncryptor(ESecurity::LowLevel);
  auto decryptor = CryptographCache::GetDecryptor(ESecurity::LowLevel);
  EXPECT_EQ(encryptor, CryptographCache::GetEncryptor(ESecurity::LowLevel));
  EXPECT_EQ(decryptor->Decrypt(encryptor->Encrypt("ab")), (rt::Bytes{'a', 'b'}));
  EXPECT_THROW(decryptor->Decrypt("damaged"), rt::CryptographicException);
}

}  // namespace
}  // namespace Kestrum::Framework::Base
