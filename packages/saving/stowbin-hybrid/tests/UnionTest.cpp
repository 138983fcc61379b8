/*
 * Tests how classes join and leave the IPart union at run time, by hand, through loaders and from
 * modules that are loaded and unloaded. Registrations belong to a numbered group and outlive the
 * Parts object that made them, so tests share them through the process. Loaders bind such a group
 * to StowbinCleaner, whose Cleanup takes them all out again. The module tests then check that
 * unloading leaves nothing behind that could still lead into the module.
 */
#include <thread>

#include "engine/modules/ModuleLoader.h"
#include "saving/stowbin-hybrid/StowbinCleaner.h"
#include "saving/stowbin-hybrid/tests/Records.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"

namespace Sample {
namespace {

using rt::New;
using rt::Ref;
using Stowbin::StowbinSerializationException;
using Stowbin::Hybrid::IUnloadableUnionLoader;
using Stowbin::Hybrid::StowbinCleaner;
using Stowbin::Hybrid::UnloadableUnionFormatter;
using Parts = Stowbin::Hybrid::UnloadableUnionFormatterOf<IPart>;

class A : public rt::Object, public IPart {
  RT_TEMPLATE_OBJECT(A, RT_BASES(IPart), STOWBIN_RECORD)
};
// Derives from A, yet is refused while just A is registered: membership goes by the exact class.
class B : public A {
  RT_TEMPLATE_OBJECT(B, RT_BASES(A), STOWBIN_RECORD)
};
const rt::Type* a() { return &A::StaticType(); }
const rt::Type* b() { return &B::StaticType(); }

TEST(Unions, TagsTakeOneByteOrThree) {
  // Up to 249 the tag is one byte. From 250 on, FA comes first and two bytes follow, low byte
  // first: 300 is 0x012C, so FA 2C 01. The last 00 is the empty record.
  const std::pair<uint16_t, const char*> tags[] = {
      {249, "F9 00"}, {250, "FA FA 00 00"}, {300, "FA 2C 01 00"}, {65535, "FA FF FF 00"}};
  for (auto [tag, hex] : tags) {
    Parts().RegisterTypes(5, {{tag, a()}});
    EXPECT_EQ(Write<Ref<IPart>>(New<A>()), Bytes(hex));
    EXPECT_TRUE(rt::Is<A>(Read<Ref<IPart>>(hex)));
    EXPECT_EQ(ErrorOf([] { Write<Ref<IPart>>(New<B>()); }),
              "StowbinSerializationException: B is not a member of the union Sample.IPart");
    Parts().UnRegisterTypes(5);
    EXPECT_THROW(Read<Ref<IPart>>(hex), StowbinSerializationException);
    EXPECT_THROW(Write<Ref<IPart>>(New<A>()), StowbinSerializationException);
  }
  // Six items: the bytes FB to FF each stand for a null, and 04 00 is a SelfSlotIOConf.
  auto absent = Read<std::vector<Ref<IPart>>>("06 00*3 FB FC FD FE FF 04 00");
  EXPECT_EQ(std::ranges::count_if(absent, &Ref<IPart>::IsNull), 5);
  EXPECT_TRUE(rt::Is<SelfSlotIOConf>(absent.back()));

  // SlotConf does not implement IPart. Registering it is accepted, and the mismatch shows when the
  // tag is read.
  Parts().RegisterTypes(5, {{20, &SlotConf::StaticType()}});
  EXPECT_THROW(Read<Ref<IPart>>("14 00"), rt::InvalidCastException);
}

TEST(Unions, ChangesStopAtTheFirstThatIsRefused) {
  const auto builtIn = Parts().GetEntries();
  EXPECT_EQ(builtIn.at(1).ToString(), "Entry { Tag = 1, TargetType = Sample.FloatProperty, GroupID = 0 }");
  // The first pair is taken, the second repeats its tag and stops the call, so 21 is not
  // registered. What came before the error stays.
  EXPECT_EQ(ErrorOf([] {
              Parts().RegisterTypes(3, {{20, a()}, {20, b()}, {21, b()}});
            }),
            "InvalidOperationException: duplicated union tag: 20, existing type: A, target type: B");
  // Tag 22 stays for the same reason. The size below therefore grows by two, one entry from each
  // call.
  EXPECT_EQ(ErrorOf([] {
              Parts().RegisterTypes(4, {{22, b()}, {20, a()}});
            }),
            "InvalidOperationException: duplicated union type: A");
  EXPECT_EQ(Parts().GetEntries().size(), builtIn.size() + 2);
  EXPECT_EQ(ErrorOf([] { Parts().UnRegisterTypes(0); }),
            "InvalidOperationException: group 0 is protected and can't be removed");
  // Null and a type that cannot be removed this way are passed over, A is removed, and Planes of
  // group 0 ends the call before B is reached.
  EXPECT_EQ(ErrorOf([] {
              Parts().UnRegisterTypes({nullptr, &SlotConf::StaticType(), a(), &Planes::StaticType(), b()});
            }),
            "InvalidOperationException: type Sample.Planes is in group 0, it's protected and can't be removed");
  EXPECT_THROW(Write<Ref<IPart>>(New<A>()), StowbinSerializationException);
  Parts().UnRegisterTypes(3);
  // B is still there under tag 22, which is 0x16.
  EXPECT_EQ(Write<Ref<IPart>>(New<B>()), Bytes("16 00"));
  Parts().UnRegisterTypes(4);
  EXPECT_EQ(Parts().GetEntries(), builtIn);
}

// Tag serves as the group number too, so each loader removes just what it added. With Fails set,
// it throws before removing anything.
template <class T, uint16_t Tag, bool Fails = false>
class Loader : public rt::Object, public IUnloadableUnionLoader {
  RT_LOCAL_OBJECT(Loader, IUnloadableUnionLoader)
  void RegisterTypes() override { Parts().RegisterTypes(Tag, {{Tag, &T::StaticType()}}); }
  void UnRegisterTypes() override {
    if (Fails) throw rt::InvalidOperationException("stuck");
    Parts().UnRegisterTypes(Tag);
  }
};

TEST(Loaders, AreKeptOncePerClassUntilTheCleanup) {
  using Stuck = Loader<A, 20, true>;
  using Sound = Loader<B, 21>;
  rt::LogCapture log;
  EXPECT_THROW(UnloadableUnionFormatter::AddLoader(nullptr), rt::ArgumentNullException);
  // The second Sound is ignored without an error here, whereas StowbinCleaner::AddLoader throws
  // for a class it already has.
  UnloadableUnionFormatter::AddLoaders({New<Stuck>(), New<Sound>(), New<Sound>()});
  EXPECT_THROW(StowbinCleaner::AddLoader(New<Sound>()), rt::ArgumentException);
  // 0x15 is tag 21: adding the loader has already registered its types.
  EXPECT_TRUE(Read<Ref<IPart>>("15 00"));

  // Removing a loader also takes its types out of the union, as the failed reading below shows.
  // Null is accepted.
  StowbinCleaner::RemoveLoader(&Sound::StaticType());
  StowbinCleaner::RemoveLoader(nullptr);
  EXPECT_THROW(Read<Ref<IPart>>("15 00"), StowbinSerializationException);
  UnloadableUnionFormatter::AddLoader(New<Sound>());
  EXPECT_TRUE(StowbinCleaner::HasLoader(&Sound::StaticType()));

  // Stuck throws while it is being removed. The error is logged, the cleanup still reaches its
  // end, and both loaders are forgotten.
  StowbinCleaner::Cleanup();
  EXPECT_EQ(log.Lines(rt::LogType::Log),
            (std::vector<std::string>{"StowbinCleaner.Cleanup start", "StowbinCleaner.Cleanup end"}));
  EXPECT_TRUE(log.Contains("stuck"));
  EXPECT_FALSE(StowbinCleaner::HasLoader(&Sound::StaticType()) || StowbinCleaner::HasLoader(&Stuck::StaticType()));
  EXPECT_THROW(Read<Ref<IPart>>("15 00"), StowbinSerializationException);
}

// Tag 300, one member and its length of 9 bytes, 14 bytes in all.
constexpr const char* kJuggle = "FA 2C 01 01 09 01 00*3 09 01 02 02 00";

// Loads a new copy of the module and runs one method of its behaviour. The caller has to unload
// what is returned.
Ref<rt::Module> StartAnnex(const char* method) {
  Ref<rt::Module> annex = rt::ModuleLoader::Load(ReadGame("annex"));
  rt::Type::Invoke(*annex->FindType("Hotfix_annex.AppBehaviour")->Make(), method);
  return annex;
}

TEST(Games, AddMembersThatGoWithThem) {
  rt::LogCapture log;
  // AddLoader comes twice, so a later life of the module has to register again what an earlier one
  // left.
  for (const char* method : {"AddLoader", "AddWithoutLoader", "AddLoader"}) {
    Ref<rt::Module> annex = StartAnnex(method);
    EXPECT_EQ(Write(rt::Cast<IPart>(annex->FindType("Hotfix_annex.Juggle")->Make())), Bytes(kJuggle));
    EXPECT_EQ(Write(Read<Ref<IPart>>(kJuggle)), Bytes(kJuggle));
    // Has to come before Unload, which reports whatever still holds on to the module.
    StowbinCleaner::Cleanup();
    // This searches all memory for addresses of the module.
    auto report = rt::ModuleLoader::Unload(annex);
    EXPECT_EQ(report->holders, std::vector<std::string>());
    EXPECT_TRUE(report->succeeded);
    // The tag is unknown again, and the position is 3 because its three bytes have been read.
    EXPECT_EQ(ErrorOf([] { Read<Ref<IPart>>(kJuggle); }),
              "StowbinSerializationException: invalid tag 300 of the union Sample.IPart (at byte 3 of 14)");
  }
}

TEST(Games, LeaveTheMembersOfOthersAlone) {
  rt::LogCapture log;
  UnloadableUnionFormatter::AddLoader(New<Loader<B, 21>>());
  // No cleanup follows, so unloading alone must take out the module's members and leave B under
  // tag 21.
  Ref<rt::Module> annex = StartAnnex("AddLoader");
  EXPECT_EQ(Write(Read<Ref<IPart>>(kJuggle)), Bytes(kJuggle));
  EXPECT_TRUE(rt::ModuleLoader::Unload(annex)->succeeded);
  EXPECT_TRUE(Read<Ref<IPart>>("15 00"));
}

TEST(Games, UnloadedWithoutACleanupLeaveNoWayIntoTheirCode) {
  for (int life = 0; life < 2; ++life) {
    Ref<rt::Module> annex = StartAnnex("AddWithoutLoader");
    EXPECT_EQ(Write(Read<Ref<IPart>>(kJuggle)), Bytes(kJuggle));
    // Skips the search for remaining addresses. The second life checks that the module can
    // register once more after being unloaded this way.
    ASSERT_TRUE(rt::ModuleLoader::Unload(annex, {.searchMemory = false})->succeeded);
    EXPECT_THROW(Read<Ref<IPart>>(kJuggle), StowbinSerializationException);
  }
}

TEST(Unions, CanChangeWhileOtherThreadsSave) {
  const std::vector<uint8_t> bytes = Write<Ref<IPart>>(Everything::Filled());
  // Counts the saving threads that are not finished, and the main thread keeps changing the union
  // until it is zero.
  std::atomic<int> running = 2;
  auto save = [&] {
    for (int i = 0; i < 200; ++i) EXPECT_EQ(Write(Stowbin::StowbinSerializer::Deserialize<Ref<IPart>>(bytes)), bytes);
    --running;
  };
  // Declared after bytes and running, so the threads are joined before the variables they use are
  // destroyed.
  std::jthread first(save), second(save);
  while (running > 0) {
    // Neither tag nor class occurs in the saved data, so each round trip must give the same bytes
    // whatever the state of group 5.
    Parts().RegisterTypes(5, {{2, a()}, {20, b()}});
    Parts().UnRegisterTypes(5);
    StowbinCleaner::ForgetModule(rt::Module::Platform());
  }
}

}  // namespace
}  // namespace Sample
