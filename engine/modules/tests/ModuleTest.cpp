#include <dlfcn.h>
#include <elf.h>
#include <malloc.h>
#include <sanitizer/allocator_interface.h>
#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/jobs/Jobs.h"
#include "engine/modules/ModuleImage.h"
#include "engine/modules/ModuleLoader.h"
#include "engine/tasks/Delay.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {
namespace {

Ref<Object> MakeEntry(const Ref<Module>& module) { return module->FindType("Hotfix_lodge.AppBehaviour")->Make(); }

Box Call(const Ref<Module>& module, const char* method, std::vector<Box> arguments = {}) {
  return Type::Invoke(*MakeEntry(module), method, arguments);
}

int Start(const Ref<Module>& module) {
  return Call(module, "Start", {module->GetName(), 5}).Get<Task<int>>().GetResult();
}

// A failed unloading shows as its lines.
std::string Unload(const Ref<Module>& module, ModuleLoader::UnloadOptions options = {}) {
  std::optional<ModuleLoader::UnloadReport> report = ModuleLoader::Unload(module, options);
  if (!report) return "not loaded";
  std::string lines = report->succeeded ? "" : "failed";
  for (const std::string& line : report->holders) lines += "; " + line;
  return lines;
}

struct Resources {
  int64_t objects = Object::GetLiveCount();
  size_t files = std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  size_t mappings = 0;  // of files; others are the heap's
  Resources() {
    std::ifstream maps("/proc/self/maps");
    for (std::string line; std::getline(maps, line);) mappings += line.find('/') != std::string::npos;
  }
  bool operator==(const Resources&) const = default;
};

int64_t GetUsedHeap() {
#if __has_feature(address_sanitizer)
  return __sanitizer_get_current_allocated_bytes();
#else
  return mallinfo2().uordblks;
#endif
}

TEST(Modules, ComeAndGoAThousandTimes) {
  LogCapture log;
  std::vector<uint8_t> image = ReadGame("lodge");
  std::optional<Resources> before;
  int64_t heap = 0;
  for (int i = 0; i < 1001; ++i) {
    Ref<Module> lodge = ModuleLoader::Load(image);
    // Static state is new each time, and the three listeners of this life alone have heard the line.
    ASSERT_EQ(Start(lodge), 13);
    ASSERT_EQ(Unload(lodge, {.searchMemory = i % 50 == 0}), "");
    ASSERT_FALSE(lodge);
    lodge = nullptr;
    EXPECT_EQ(log.Lines(), std::vector<std::string>{"lodge starts 5 in lodge"});
    log.Clear();
    if (i > 0) continue;
    before.emplace();
    heap = GetUsedHeap();
  }
  EXPECT_EQ(*before, Resources());
  // The sanitizer itself keeps some 200 bytes of each load.
  EXPECT_LT(GetUsedHeap() - heap, 250'000);
}

TEST(Modules, TellWhoNeedsThemAndGoLater) {
  TestLoop loop;
  std::vector<uint8_t> image = ReadGame("lodge");
  struct Case {
    const char* what;
    const char* line;
  };
  std::vector<Case> cases = {
      {"object", "1 living Hotfix_lodge.Door"},
      {"value", "1 boxed List"},
      {"record made by its description", "1 boxed Hotfix_lodge.Score"},
      {"work", "work on another thread"}};
#if __has_feature(address_sanitizer)
  cases.push_back({"address", "40 bytes made by engine.modules.test+"});
  cases.push_back({"text", "40 bytes made by engine.modules.test+"});
#endif
  for (const Case& each : cases) {
    Ref<Module> lodge = ModuleLoader::Load(image);
    auto kept = std::make_unique<Box>(Call(lodge, "Leave", {each.what}));
    if (std::string_view(each.what).starts_with("record")) *kept = Box::Of(*lodge->FindType("Hotfix_lodge.Score"));
    EXPECT_NE(Unload(lodge).find(each.line), std::string::npos) << each.what << Unload(lodge);
    // The system sees no more of it all the same.
    EXPECT_EQ(Module::All().size(), 1);
    EXPECT_EQ(Type::Find("Hotfix_lodge.Door"), nullptr);
    EXPECT_TRUE(loop.RunUntil([] { return OutsideWork::GetCount() == 0; }));
    kept = nullptr;
    EXPECT_EQ(Unload(lodge), "") << each.what;
    EXPECT_EQ(Unload(lodge), "not loaded");
  }
}

TEST(Modules, StayWhileAJobRunsTheirCode) {
  TestLoop loop;
  Ref<Module> lodge = ModuleLoader::Load(ReadGame("lodge"));
  {
    OutsideWork keepsTheJobRunning;
    Call(lodge, "Leave", {"job"});
    EXPECT_NE(Unload(lodge).find("a job that has not finished"), std::string::npos);
  }
  while (HasUnfinishedJobs(*lodge)) std::this_thread::yield();
  EXPECT_EQ(Unload(lodge), "");
}

#if __has_feature(address_sanitizer)
// The sanitizer's blocks are longer than was asked for, and the rest holds what an earlier owner left there.
[[clang::no_sanitize("address"), gnu::noinline]] void WriteBehind(volatile uint64_t* block, uint64_t value) {
  block[3] = value;
}

TEST(Modules, AreNotHeldByWhatLiesBehindABlock) {
  TestLoop loop;
  Ref<Module> lodge = ModuleLoader::Load(ReadGame("lodge"));
  std::vector<uint64_t> block(3);
  WriteBehind(block.data(), Call(lodge, "Leave", {"address"}).Get<uint64_t>());
  EXPECT_EQ(Unload(lodge), "");
}

// A float beside four old bytes may look like an address.
TEST(Modules, AreNotHeldByNumbers) {
  TestLoop loop;
  Ref<Module> lodge = ModuleLoader::Load(ReadGame("lodge"));
  dl_find_object library;
  _dl_find_object(reinterpret_cast<void*>(Call(lodge, "Leave", {"text"}).Get<uint64_t>()), &library);
  const std::vector<uintptr_t> numbers = {reinterpret_cast<uintptr_t>(library.dlfo_map_start) + 0x800,
                                          reinterpret_cast<uintptr_t>(library.dlfo_eh_frame) + 0x400};
  EXPECT_EQ(Unload(lodge), "");
}
#endif

TEST(Modules, StayWhileTheyRun) {
  LogCapture log;
  Ref<Module> lodge = ModuleLoader::Load(ReadGame("lodge"));
  std::string during;
  LogListener unload = [&](const std::string& text, const std::string&, LogType) {
    if (text == "called") during = Unload(lodge);
  };
  AddLogListener(unload);
  Call(lodge, "Leave", {"call"});
  RemoveLogListener(unload);
  EXPECT_TRUE(during.starts_with("failed; a running call of lodge.so+")) << during;
  // The next loading frees what was left behind.
  WeakRef<Module> first = lodge;
  lodge = ModuleLoader::Load(ReadGame("lodge"));
  EXPECT_FALSE(first.IsAlive());
  EXPECT_EQ(Unload(lodge), "");

  lodge = ModuleLoader::Load(ReadGame("lodge"));
  Call(lodge, "Leave", {"thread"});
  EXPECT_NE(Unload(lodge).find("thread_local"), std::string::npos);
}

TEST(Modules, MarkedDeadTheirTasksGoNoFurther) {
  TestLoop loop;
  LogCapture log;
  Ref<Module> lodge = ModuleLoader::Load(ReadGame("lodge")), twin = ModuleLoader::Load(ReadGame("twin"));
  TaskSource<> source;
  std::vector<Task<>> tasks;
  for (const Ref<Module>& module : {twin, lodge}) {
    // Woken by the loop, by a source, and by the end of another task.
    tasks.push_back(Call(module, "Tick").Get<Task<>>());
    tasks.push_back(Call(module, "Follow", {source.GetTask()}).Get<Task<>>());
    tasks.push_back(Call(module, "Follow", {Task<>(NextFrame())}).Get<Task<>>());
  }
  EXPECT_FALSE(Module::IsDead(lodge->GetHash()));
  Module::SetDead(lodge->GetHash(), true);
  source.SetResult();
  loop.Step();
  EXPECT_EQ(log.Lines(), (std::vector<std::string>{"followed", "tick", "followed"})) << "those of the twin";

  EXPECT_EQ(Unload(lodge), "");
  EXPECT_EQ(Unload(twin), "");
  for (size_t i = 3; i < 6; ++i) EXPECT_EQ(tasks[i].GetStatus(), TaskStatus::Cancelled) << i;
  EXPECT_TRUE(Module::IsDead(Module::HashOf("lodge"))) << "the mark outlives the module";
  Module::SetDead(Module::HashOf("lodge"), false);
  EXPECT_FALSE(Module::IsDead(Module::HashOf("lodge")));
}

TEST(Modules, LeaveErrorsAndValuesOfThePlatformUsable) {
  Ref<Module> lodge = ModuleLoader::Load(ReadGame("lodge"));
  auto numbers = std::make_unique<Box>(Call(lodge, "GetNumbers"));
  std::exception_ptr error;
  try {
    Call(lodge, "Fail");
  } catch (...) {
    error = std::current_exception();
  }
  EXPECT_EQ(Unload(lodge), "");
  EXPECT_EQ(numbers->Get<std::vector<int>>(), (std::vector<int>{1, 2, 0}));
  EXPECT_EQ(TypeNameOf(error) + MessageOf(error), "SocketExceptionlost");
}

TEST(Modules, AreToldApart) {
  Ref<Module> lodge = ModuleLoader::Load(ReadGame("lodge")), twin = ModuleLoader::Load(ReadGame("twin"));
  EXPECT_EQ(Module::All(), (std::vector<Ref<Module>>{&Module::Platform(), lodge, twin}));
  EXPECT_EQ(lodge->GetMetadata("AppId"), "lodge");
  EXPECT_EQ(lodge->GetMetadata("SegmentName"), "east");
  EXPECT_EQ(lodge->GetFullName(), "lodge, Version=1.0.0.0");
  EXPECT_EQ(lodge->GetHash(), Module::HashOf("lodge"));

  LogCapture log;
  EXPECT_EQ(Start(lodge), 13);
  EXPECT_EQ(Start(twin), 13);
  Ref<Object> door = twin->FindType("Hotfix_lodge.Door")->Make();
  EXPECT_EQ(&door->GetType().GetModule(), twin.Get());
  EXPECT_FALSE(door->GetType().IsSubclassOf(*lodge->FindType("Hotfix_lodge.Door")));
  EXPECT_EQ(Type::Find("Hotfix_lodge.Door"), &door->GetType()) << "the later game is the one that runs";
  auto findInGames = [] {
    std::vector<std::string> names;
    for (const Type* type : Type::FindSubclasses(Object::StaticType())) {
      if (type->IsUnloadable()) names.push_back(type->GetModule().GetName() + " " + std::string(type->GetName()));
    }
    return names;
  };
  EXPECT_EQ(findInGames(),
            (std::vector<std::string>{"lodge Door", "lodge AppBehaviour", "twin Door", "twin AppBehaviour"}));
  EXPECT_EQ(Unload(lodge), "");
  EXPECT_EQ(findInGames(), (std::vector<std::string>{"twin Door", "twin AppBehaviour"}));
  EXPECT_EQ(Type::Find("Hotfix_lodge.Door"), &door->GetType());
  door = nullptr;
  EXPECT_EQ(Unload(twin), "");
}

// Gives an altered image the checksum that belongs to it.
std::vector<uint8_t> Seal(std::vector<uint8_t> image) {
  uint32_t length = image.size() - 8, checksum = crc32(0, image.data(), length);
  std::memcpy(image.data() + length, &checksum, 4);
  std::memcpy(image.data() + length + 4, &length, 4);
  return image;
}

std::vector<uint8_t> Replace(std::vector<uint8_t> image, std::string_view from, std::string_view to) {
  auto found = std::search(image.begin(), image.end(), from.begin(), from.end());
  std::copy(to.begin(), to.end(), found);
  return Seal(image);
}

TEST(Modules, AreRefusedWhenTheyAreNotSound) {
  const std::vector<uint8_t> lodge = ReadGame("lodge");
  std::vector<uint8_t> flipped = lodge, longer = lodge;
  flipped[lodge.size() / 2] ^= 1;
  longer.push_back(0);
  std::string stamp = ModuleImage::Read(lodge).stamp;
  struct Case {
    std::vector<uint8_t> image;
    const char* reason;
  };
  Case cases[] = {{{}, "no library"},
                  {{lodge.begin(), lodge.end() - 5000}, "cut off"},
                  {longer, "something was added"},
                  {flipped, "games/hotfix.dll.bytes is no sound module image: it is damaged"},
                  {Replace(lodge, "kestrum.module", "kestrum.nodule"), "no metadata"},
                  {Replace(lodge, stamp, "0000"), "built for another platform"},
                  {ReadGame("bare"), "module bare lacks its entry class AppBehaviour"},
                  {ReadGame("stumbler"), "over the doorstep"},
                  {ReadGame("lost"), "uses Hotfix_lost::NobodyWroteThis(), which is defined nowhere"}};
  for (const bool isFirst : {true, false}) {
    const Resources before;
    for (const Case& each : cases) {
      std::string message;
      try {
        ModuleLoader::Load(each.image, "games/hotfix.dll.bytes");
      } catch (const Exception& error) {
        message = error.GetMessage();
      }
      EXPECT_NE(message.find(each.reason), std::string::npos) << each.reason << ": " << message;
    }
    if (!isFirst) EXPECT_EQ(Resources(), before);  // The first round also makes what the program keeps.
  }
  EXPECT_EQ(Module::All().size(), 1);
}

// Whatever the headers say, reading them stays inside the image.
TEST(Modules, HaveNoHeadersThatLeadAstray) {
  const std::vector<uint8_t> lodge = ReadGame("lodge");
  Elf64_Ehdr header;
  std::memcpy(&header, lodge.data(), sizeof header);
  std::mt19937 random(5);
  int refused = 0;
  for (int i = 0; i < 500; ++i) {
    std::vector<uint8_t> image = lodge;
    size_t tables[] = {4, header.e_phoff, header.e_shoff};
    size_t sizes[] = {sizeof header - 4, header.e_phnum * sizeof(Elf64_Phdr), header.e_shnum * sizeof(Elf64_Shdr)};
    for (int changes = 1 + random() % 3; changes > 0; --changes) {
      size_t table = random() % 3;
      image[tables[table] + random() % sizes[table]] = random() % 4 ? random() : 0xff;
    }
    try {
      ModuleImage::Read(Seal(image));
    } catch (const InvalidDataException&) {
      ++refused;
    }
  }
  EXPECT_GT(refused, 50);
}

}  // namespace
}  // namespace rt
