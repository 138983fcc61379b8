/*
 * Tests topics and the bus through their public calls, from parsing and building to order of
 * delivery, data conversion, removal, throwing listeners, nesting and allocations. Listeners
 * record what they hear in a list or a counter, and the tests compare that record. The last test
 * runs random scripts on the bus and on a simple model and expects the same calls.
 */
#include "scripting/quilox/signal-system/SignalBus.h"

#include <random>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "tests/support/Allocations.h"
#include "tests/support/LogCapture.h"

namespace Quillfox {
namespace {

using Lines = std::vector<std::string>;

class Owner : public Plainkit::Destroyable {
  RT_LOCAL_OBJECT(Owner, Plainkit::Destroyable)
  void Hear() { ++heard; }
  void HearNumber(const SignalTopicInfo&, const int& number) { heard += number; }
  void OnDispose() override {}
  int heard = 0;
};

struct Knock {
  int times = 0;
  RT_TEMPLATE_RECORD(Knock)
};
struct LoudKnock : Knock {
  RT_TEMPLATE_RECORD(LoudKnock, RT_BASES(Knock))
};

template <class F>
std::string ErrorOf(F call) {
  try {
    call();
  } catch (const rt::Exception& error) {
    return fmt::format("{}: {}", error.GetTypeName(), error.GetMessage());
  }
  return "";
}

std::string Repeat(std::string_view text, int times) {
  std::string result;
  while (times-- > 0) result += text;
  return result;
}

TEST(SignalTopic, IsNormalisedOrRefused) {
  // One slash on each side is dropped, and white space inside stays. The last case has 18 slashes;
  // without the outer two, 16 are left, which is just the limit.
  const std::pair<std::string, Lines> good[] = {{"  /a/b/\u3000", {"a", "b"}},
                                                {"//a//", {"", "a", ""}},
                                                {"a //b", {"a ", "", "b"}},
                                                {Repeat("门", 512), {Repeat("门", 512)}},
                                                {Repeat("/x", 17) + "/", Lines(17, "x")}};
  for (const auto& [topic, segments] : good) {
    Lines found;
    SignalTopicInfo::Get(topic).ForEachSegments([&](std::string_view segment, int) { found.emplace_back(segment); });
    EXPECT_EQ(found, segments);
    EXPECT_EQ(SignalTopicInfo::Get(topic).ToArray(), segments);
  }
  // The 513 characters are refused although trimming would leave 512. Of 18 slashes only the
  // leading one is dropped, which leaves 17, one too many.
  const std::pair<std::string, std::string> bad[] = {
      {"   ", "ArgumentNullException"},
      {" / ", "ArgumentException: topic"},
      {"//", "ArgumentException: topic"},
      {Repeat("a", 512) + " ", "IndexOutOfRangeException: topic string is too long"},
      {Repeat("/x", 18), "IndexOutOfRangeException: topic的\"/\"数量已经超过最大限定值：16"},
      {"a/#/b", "ArgumentException: #字符只允许放在topic的末尾"},
      {"a/b+", "ArgumentException: +或#字符作为通配符只允许单独存在"}};
  auto owner = rt::New<Owner>();
  for (const auto& [topic, error] : bad)
    EXPECT_TRUE(ErrorOf([&] { SignalBus::Probe(topic, owner, [] {}); }).starts_with(error)) << topic;
  EXPECT_EQ(ErrorOf([] { SignalBus::Emit(" a/b+c"); }), "ArgumentException: topic:  a/b+c 包含不允许的通配符");
  EXPECT_THROW(SignalTopicInfo::Get("a/b").GetSegment(2), rt::ArgumentOutOfRangeException);
}

TEST(SignalTopic, IsBuiltFromSegments) {
  EXPECT_EQ(SignalHelper::BuildTopic("a", "b", "", "d"), "a/b//d");
  std::string room;
  for (const char* text : {"door", "_", "+", "#", "a/b + c", "门#"}) {
    std::string_view segment = SignalHelper::AsSegment(text, room);
    EXPECT_EQ(segment.find_first_of("/+#"), segment.npos);
    EXPECT_EQ(SignalHelper::AsText(segment), text);
  }
  std::string half(256, 'x');
  EXPECT_THROW(SignalHelper::BuildTopic(half, half), rt::IndexOutOfRangeException);
  // 256 + 1 + 256 = 513 units: BuildTopic refuses them, BuildTopic0Alloc does not.
  ZeroAllocTopicString topic = SignalHelper::BuildTopic0Alloc(half, half);
  EXPECT_EQ(topic.GetSpan().size(), 513u);
  topic.Dispose();
  topic.Dispose();
  EXPECT_THROW(topic.GetSpan(), rt::ArgumentOutOfRangeException);

  auto builder = SignalTopicBuilder::Create(16);
  // The result has 18 units although 16 were announced.
  EXPECT_EQ(builder.AddSegment(Repeat("门", 16)).AddSegment("b").BuildString(), Repeat("门", 16) + "/b");
  EXPECT_THROW(builder.AddSegment("c"), rt::ObjectDisposedException);
  EXPECT_THROW(SignalTopicBuilder::Create(513), rt::ArgumentException);
  EXPECT_THROW(SignalTopicBuilder::Create(256).AddSegment(half).AddSegment(half), rt::ArgumentException);
}

TEST(SignalBus, ServesExactAndPlusBeforeHashAndForgetsADestroyedOwner) {
  auto owner = rt::New<Owner>();
  Lines heard;
  // "a/#" makes the node "a" before "+/b" makes "+", so what is under "a" comes first, and there
  // "b" is older than "+". The "#" nodes come last, found from the root down, so "#" precedes
  // "a/#" although it was made later. "a" is too short, and "A/b" differs in case.
  for (const char* pattern : {"a/#", "#", "a", "a/b", "+/b", "a/+", "A/b"})
    SignalBus::Probe(pattern, owner, [&, pattern] { heard.push_back(pattern); });
  SignalBus::Emit("/a/b ");
  EXPECT_EQ(heard, (Lines{"a/b", "a/+", "+/b", "#", "a/#"}));
  owner->Dispose();
  EXPECT_EQ(SignalBus::CountNodes(), 0u);

  rt::LogCapture log;
  SignalBus::Probe("a", owner, [] {});
  EXPECT_TRUE(log.Contains("refObj is null"));
  EXPECT_THROW(SignalBus::Probe("a", nullptr, nullptr), rt::ArgumentNullException);
  EXPECT_EQ(SignalBus::CountNodes(), 0u);
}

TEST(SignalBus, HandsEachKindOfCallbackWhatFitsIt) {
  auto owner = rt::New<Owner>();
  Lines heard;
  SignalBus::Probe("x", owner, [&](const SignalTopicInfo& topic) { heard.push_back(topic.ToString()); });
  SignalBus::Probe<int>("x", owner, [&](auto&, int number) { heard.push_back(fmt::format("int {}", number)); });
  SignalBus::Probe<Knock>("x", owner, [&](auto&, Knock k) { heard.push_back(fmt::format("knock {}", k.times)); });
  SignalBus::Probe<rt::Ref<Plainkit::IDestroyable>>("x", owner, [&](auto&, auto&) { heard.push_back("destroyable"); });
  SignalBus::Probe("x", owner, [&](const SignalTopicInfo&, const rt::Box& box) { heard.push_back(box.ToString()); });

  rt::LogCapture log;
  // An int arrives the same way bare and boxed. Listeners whose type does not fit are passed over,
  // those that name no type hear it.
  SignalBus::Emit("x", 5);
  SignalBus::Emit("x", rt::Box(6));
  EXPECT_EQ(std::exchange(heard, {}), (Lines{"x", "int 5", "5", "x", "int 6", "6"}));
  EXPECT_TRUE(log.Contains("不匹配的Data类型，实际类型：Int32，监听者类型：Knock"));
  // A record reaches the listener of its base type, also out of a box and through a prepared
  // emission.
  SignalBus::Emit("x", LoudKnock{{2}});
  SignalBus::QueueingSignal(SignalTopicInfo::Get("x"), rt::Box(LoudKnock{{3}})).Emit();
  EXPECT_EQ(std::exchange(heard, {}), (Lines{"x", "knock 2", "LoudKnock", "x", "knock 3", "LoudKnock"}));
  SignalBus::Emit("x", owner);
  SignalBus::Emit("x");
  EXPECT_EQ(heard, (Lines{"x", "destroyable", owner->ToString(), "x", ""}));
  EXPECT_TRUE(log.Contains("实际类型：null，监听者类型：Int32"));
}

TEST(SignalBus, TakesATextThatMayBeAbsentForATextAndAnythingForABox) {
  using Text = std::optional<std::string>;
  auto owner = rt::New<Owner>();
  Lines heard;
  SignalBus::Probe<std::string>("x", owner, [&](auto&, auto& text) { heard.push_back(text); });
  SignalBus::Probe<Text>("x", owner, [&](auto&, auto& text) { heard.push_back(text.value_or("absent")); });
  SignalBus::Probe<rt::Box>("x", owner, [&](auto&, auto& box) { heard.push_back("box " + box.ToString()); });
  rt::LogCapture log;
  SignalBus::Emit("x", Text("a"));
  // The literal goes through the Box overload, since the template refuses pointers.
  SignalBus::Emit("x", "b");
  EXPECT_EQ(log.Lines(), Lines());
  // An absent text reaches the optional and the box but not the plain string.
  SignalBus::Emit("x", Text());
  SignalBus::Emit("x", 5);
  EXPECT_EQ(heard, (Lines{"a", "a", "box a", "b", "b", "box b", "absent", "box ", "box 5"}));
}

TEST(SignalBus, RemovesByCallbackAndPurgesOwnersThatAreGone) {
  auto owner = rt::New<Owner>();
  for (const char* pattern : {"a/+", "a/+", "a/x"}) SignalBus::Probe(pattern, owner, {owner, &Owner::Hear});
  SignalBus::Probe<int>("a/x", owner, {owner, &Owner::HearNumber});
  SignalBus::UnProbe("a/+", {owner, &Owner::Hear});
  SignalBus::Emit("a/x", 10);
  SignalBus::UnProbe<int>({owner, &Owner::HearNumber});
  SignalBus::Emit("a/x", 10);
  // The first emission gives 1 + 10, as both "a/+" subscriptions are gone, the second 1, as only
  // Hear is left on "a/x".
  EXPECT_EQ(owner->heard, 12);
  SignalBus::UnProbe({owner, &Owner::Hear});
  EXPECT_EQ(SignalBus::CountNodes(), 0u);

  int calls = 0;
  // Both owners are temporaries. The weak subscription loses its owner at the end of the
  // statement, the fast one keeps it, and the weights 10 and 1 tell who called.
  SignalBus::ProbeWeak("weak", rt::New<Owner>(), [&] { calls += 10; });
  SignalBus::ProbeFast("fast", rt::New<Owner>(), [&] { calls += 1; });
  rt::LogCapture log;
  SignalBus::Purge();
  EXPECT_EQ(log.Lines(), Lines{"found invalid object: null"});
  SignalBus::Emit("weak");
  SignalBus::Emit("fast");
  EXPECT_EQ(calls, 1);
}

TEST(SignalBus, AThrowingListenerEndsTheEmissionButNotTheChangesItAskedFor) {
  auto thrower = rt::New<Owner>(), later = rt::New<Owner>();
  SignalBus::Probe("x", thrower, [&] {
    SignalBus::UnProbe(thrower);
    SignalBus::Probe("x", later, {later, &Owner::Hear});
    throw rt::FormatException();
  });
  SignalBus::Probe("#", later, {later, &Owner::Hear});
  EXPECT_THROW(SignalBus::Emit("x"), rt::FormatException);
  EXPECT_EQ(later->heard, 0);
  // The thrower is gone by now, and `later` hears once for "x" and once for "#".
  SignalBus::Emit("x");
  EXPECT_EQ(later->heard, 2);
}

TEST(SignalBus, EndsAnEndlessChainAndCountsAfresh) {
  auto owner = rt::New<Owner>();
  SignalBus::Probe("x", owner, [&] { owner->Hear(), SignalBus::Emit("x"); });
  // Emissions 1 to 255 call the listener, the 256th throws before it does. The second round adds
  // another 255, so the nesting count went back to zero.
  for (int expected : {255, 510}) {
    EXPECT_THROW(SignalBus::Emit("x"), rt::StackOverflowException);
    EXPECT_EQ(owner->heard, expected);
  }
}

TEST(SignalBus, EmitsWithoutAllocating) {
  auto owner = rt::New<Owner>();
  SignalBus::Probe<int>("Quilox/+/some long identifier/#", owner, {owner, &Owner::HearNumber});
  auto emit = [] { SignalBus::Emit(SignalHelper::BuildTopic0Alloc("Quilox", "a", "some long identifier", "b"), 1); };
  // Pools may have to allocate until they hold enough buffers, so three rounds run before the one
  // that is measured.
  for (int i = 0; i < 3; ++i) emit();
  int64_t before = test_support::CountAllocations();
  emit();
  EXPECT_EQ(test_support::CountAllocations(), before);
  EXPECT_EQ(owner->heard, 4);
}

// Listeners do random things from inside their calls. The same script runs on the bus and on a flat list.
class Script {
 public:
  // Both runs of a seed draw numbers inside Called, so they take the same steps only while they
  // call the same listeners in the same order. The first difference may put the rest out of step.
  explicit Script(unsigned seed) : _random(seed) {}
  virtual ~Script() = default;
  std::vector<int> Run() {
    for (int i = 0; i < 300; ++i) Step();
    return _calls;
  }

 protected:
  virtual void Subscribe(const Lines& pattern, int owner, int id) = 0;
  virtual void Unsubscribe(const Lines& pattern, int owner) = 0;
  virtual void UnsubscribeAll(int owner) = 0;
  virtual void Destroy(int owner) = 0;  // a new one takes its number
  virtual void Emit(const Lines& topic) = 0;
  void Called(int id) {
    _calls.push_back(id);
    // The depth is asked first, so no number is drawn at the limit. At most three steps nest
    // inside one of Run.
    if (_depth < 3 && Pick(4) == 0) ++_depth, Step(), --_depth;
  }
  static constexpr int kOwners = 6;

 private:
  int Pick(int count) { return int(_random() % count); }
  // One to three segments of "a" and "b", with "+" and a last "#" only in patterns, so few topics
  // exist and patterns often overlap.
  Lines Topic(bool wild) {
    Lines topic(1 + Pick(3));
    for (std::string& segment : topic) segment = "ab+"[Pick(wild ? 3 : 2)];
    if (wild && Pick(4) == 0) topic.back() = "#";
    return topic;
  }
  void Step() {
    // Of 20 values, 8 subscribe, 7 emit, 3 unsubscribe from one topic, 1 from all and 1 destroys
    // the owner.
    int what = Pick(20), owner = Pick(kOwners);
    if (what < 8) return Subscribe(Topic(true), owner, ++_lastId);
    if (what < 15) return Emit(Topic(false));
    if (what < 18) return Unsubscribe(Topic(true), owner);
    what == 18 ? UnsubscribeAll(owner) : Destroy(owner);
  }
  std::mt19937 _random;
  std::vector<int> _calls;
  int _depth = 0, _lastId = 0;
};

class OnTheBus : public Script {
 public:
  explicit OnTheBus(unsigned seed) : Script(seed) {
    for (auto& owner : _owners) owner = rt::New<Owner>();
  }
  // The callbacks hold `this`, so the owners end here, before the script does, and take their
  // subscriptions with them.
  ~OnTheBus() override {
    for (auto& owner : _owners) owner->Dispose();
  }

 private:
  void Subscribe(const Lines& pattern, int owner, int id) override {
    SignalBus::Probe(rt::Join("/", pattern), _owners[owner], [this, id] { Called(id); });
  }
  void Unsubscribe(const Lines& pattern, int owner) override {
    SignalBus::UnProbe(rt::Join("/", pattern), _owners[owner]);
  }
  void UnsubscribeAll(int owner) override { SignalBus::UnProbe(_owners[owner]); }
  void Destroy(int owner) override { std::exchange(_owners[owner], rt::New<Owner>())->Dispose(); }
  void Emit(const Lines& topic) override { SignalBus::Emit(rt::Join("/", topic)); }
  rt::Ref<Owner> _owners[kOwners];
};

// States the rules of the bus without a tree. Entries carry flags instead of moving between lists,
// `_born` says when a beginning of a pattern came into use, as the age of a node would, and
// `_serving` counts the emissions running on a pattern.
class OnTheModel : public Script {
 public:
  using Script::Script;

 private:
  struct Entry {
    Lines pattern;
    int owner, id;
    // `waiting` was added while its pattern was served, `leaving` is still called until that ends,
    // `dead` is not called again once it is set.
    bool waiting, leaving = false, dead = false;
  };
  // Says for each segment of a pattern since when its beginning has been in use.
  std::vector<int> Ages(Lines pattern) {
    std::vector<int> ages(pattern.size());
    // A beginning already in use keeps its time. Patterns that start alike share those ages, so
    // comparing two lists comes down to the first segment where they part.
    for (; !pattern.empty(); pattern.pop_back())
      ages[pattern.size() - 1] = _born.emplace(pattern, ++_clock).first->second;
    return ages;
  }
  static bool Matches(const Lines& pattern, const Lines& topic) {
    if (pattern.back() == "#" ? topic.size() < pattern.size() : topic.size() != pattern.size()) return false;
    return std::equal(pattern.begin(), pattern.end(), topic.begin(),
                      [](auto& wanted, auto& given) { return wanted == given || wanted == "+" || wanted == "#"; });
  }
  void Emit(const Lines& topic) override {
    // Sorts as the bus calls: "#" patterns last, the shorter of them first, then the older branch.
    std::set<std::tuple<bool, size_t, std::vector<int>, Lines>> matches;
    for (auto& [pattern, born] : _born) {
      // Ages adds nothing here, as the beginnings of a pattern in `_born` are in it too, so the
      // loop may go on.
      if (Matches(pattern, topic)) matches.emplace(pattern.back() == "#", pattern.size(), Ages(pattern), pattern);
    }
    for (auto& [isHash, size, ages, pattern] : matches) {
      // A listener may have ended a later pattern, or ended it and made it anew; a different age
      // shows that it was not there when the emission began.
      if (_born.contains(pattern) && _born[pattern] == ages.back()) Serve(pattern);
    }
  }
  void Serve(const Lines& pattern) {
    ++_serving[pattern];
    // Walks a copy, since calls may change the list, but the shared entries show flags set
    // meanwhile.
    for (auto entry : std::vector(_entries)) {
      if (entry->pattern == pattern && !entry->waiting && !entry->dead) Called(entry->id);
    }
    --_serving[pattern];
    Settle();
  }
  void Settle() {
    for (auto& entry : _entries) entry->waiting &= _serving[entry->pattern] > 0;
    // An entry that is still waiting goes at once, one in service only when its pattern is no
    // longer served.
    std::erase_if(_entries,
                  [&](auto& entry) { return entry->leaving && (entry->waiting || !_serving[entry->pattern]); });
    // A beginning that no entry uses is forgotten, so that its next use counts as new, like a node
    // made again.
    std::erase_if(_born, [&](auto& prefix) {
      return std::ranges::none_of(_entries, [&](auto& entry) {
        return std::ranges::mismatch(prefix.first, entry->pattern).in1 == prefix.first.end();
      });
    });
  }
  void Subscribe(const Lines& pattern, int owner, int id) override {
    Ages(pattern);
    _entries.push_back(std::make_shared<Entry>(Entry{pattern, owner, id, _serving[pattern] > 0}));
  }
  void Unsubscribe(const Lines& pattern, int owner) override {
    for (auto& entry : _entries) entry->leaving |= entry->owner == owner && entry->pattern == pattern;
    Settle();
  }
  void UnsubscribeAll(int owner) override {
    for (auto& entry : _entries) entry->leaving |= entry->owner == owner;
    Settle();
  }
  void Destroy(int owner) override {
    // Marked as dead too, since an entry that is only leaving would still be called while its
    // pattern is served.
    for (auto& entry : _entries) entry->dead |= entry->owner == owner;
    UnsubscribeAll(owner);
  }
  std::vector<std::shared_ptr<Entry>> _entries;
  std::map<Lines, int> _born, _serving;
  int _clock = 0;
};

TEST(SignalBus, AgreesWithAFlatListInWhoIsCalledAndInWhatOrder) {
  size_t calls = 0;
  for (unsigned seed = 0; seed < 25; ++seed) {
    std::vector<int> expected = OnTheModel(seed).Run();
    ASSERT_EQ(OnTheBus(seed).Run(), expected) << "seed " << seed;
    ASSERT_EQ(SignalBus::CountNodes(), 0u);
    calls += expected.size();
  }
  // Guards against scripts that hardly call anybody: 5000 calls are 200 for each seed on average.
  EXPECT_GT(calls, 5000u);
}

}  // namespace
}  // namespace Quillfox
