#include "scripting/quilox/core/errors/ErrorCollectors.h"
#include "scripting/quilox/core/tests/Scripted.h"
#include "scripting/quilox/lib/randomizers/ListRandomizers.h"
#include "scripting/quilox/lib/randomizers/ValueMapper.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"
#include "scripting/quilox/lib/randomizers/WaveGenerators.h"

namespace Quillfox::Lib {

// Holds what a content text says, as an instruction would.
class Authored : public rt::Component {
  RT_OBJECT(Authored)
  rt::Ref<IWaveGenerator> wave;
  rt::Ref<IValueRandomizer> randomizer;
  std::vector<rt::Ref<VariableReferenceBase>> variables;
  float number = 0;
};

class PowerEase : public rt::Object, public IEaseEvaluator {
  RT_LOCAL_OBJECT(PowerEase, IEaseEvaluator)
  explicit PowerEase(float power) : _power(power) {}
  float Evaluate(float from, float to, float t) const override { return from + (to - from) * Evaluate(t); }
  float Evaluate(float t) const override { return std::pow(t, _power); }

 private:
  float _power;
};

namespace {

using Basic = VRef::Basic;
using Mode = ItemFromListRandomizer::Mode;

class RandomizersTest : public script::ScriptTest {
 protected:
  rt::Ref<Authored> Author(const std::string& fields) {
    return Load("object A\n  Quillfox.Lib.Authored\n    " + fields + "\n")->GetComponent<Authored>();
  }
  // "!Sine {...}" stands for "!Quillfox.Lib.Sine {...}".
  rt::Ref<IWaveGenerator> Wave(const std::string& text) {
    return Author("wave: " + rt::Replace(text, "!", "!Quillfox.Lib."))->wave;
  }
  template <class T>
  static std::vector<T> Draw(IValueRandomizer& randomizer, int count) {
    std::vector<T> drawn;
    while (count-- > 0) randomizer.Generate(), drawn.push_back(randomizer.GetLastRawValue().Get<T>());
    return drawn;
  }
  static rt::Ref<ItemFromListRandomizerInt> Picker(Mode mode, rt::Ref<List<int>> list) {
    auto picker = rt::New<ItemFromListRandomizerInt>();
    picker->mode = mode;
    picker->SetSource(Basic::IntList(list));
    return picker;
  }
  InitializeContext Context() {
    auto owner = Load("object Owner");
    return {owner, CentralErrorProcessor::CreateCollector(owner), "chance"};
  }
};

TEST_F(RandomizersTest, WavesHaveTheirShapes) {
  const std::string one = "generator: !ConstantNumberGenerator ";
  const struct {
    std::string wave;
    std::vector<std::pair<float, float>> points;
  } cases[] = {
      {"!SineWaveGenerator {_amplitude: 2 _frequency: 0.5 _offset: 0.5}", {{0.5, 0}, {1, 2}, {2, -2}}},
      {"!OverdriveSineWaveGenerator {_amplitude: 2 _overDrive: 3}", {{0.1, 2}, {0.6, -2}, {0.01, 0.376743}}},
      {"!OverdriveSineWaveGenerator {_amplitude: -2 _overDrive: 3}", {{0.1, -2}, {0.6, 2}, {0.01, -0.376743}}},
      {"!SquareWaveGenerator {}", {{0.25, 1}, {0.3, 0}, {0.5, 0}, {0.75, -1}, {0.8, 0}, {-0.25, 1}, {1.1, 1}}},
      {"!SquareWaveGenerator {_squareCycle: 1 _offset: 0.25}", {{0.2, 1}, {0.3, -1}}},
      {"!SquareWaveGenerator {_squareCycle: 0}", {{0, 0}, {0.6, 0}}},
      {"!TriangleWaveGenerator {_amplitude: 4}", {{0, 0}, {0.125, 2}, {0.25, 4}, {0.5, 0}, {0.75, -4}, {0.875, -2}}},
      {"!TriangleWaveGenerator {_triCycle: 0}", {{0, 1}, {0.5, 0}, {0.875, -0.75}, {1, 1}}},
      {"!TriangleWaveGenerator {_triCycle: 1}", {{0.25, 0.5}, {0.5, 1}, {0.75, -0.5}}},
      {"!OctaveWaveGenerator {}", {{0.25, 0}}},
      {"!OctaveWaveGenerator {overAllAmplitude: 3 overAllFrequency: 2 baseWave: !TriangleWaveGenerator {_triCycle: 1}}",
       {{0.125, 1.5}}},
      {"!OctaveWaveGenerator {octaves: 2 baseWave: !TriangleWaveGenerator {_amplitude: 2}}", {{0.125, 2}, {0.25, 2}}},
      // The base wave's amplitude does not count: meant so, as docs/scripting.md says.
      {"!RandomOctaveWaveGenerator {baseWave: !SineWaveGenerator {_amplitude: 9 _frequency: 7}}", {{0.25, 3}}},
      {"!RandomOctaveWaveGenerator {octaves: -1 baseWave: !SineWaveGenerator {}}", {{0.25, 0}}},
      {"!RandomOctaveWaveGenerator {amplitudeMultiplierMin: 2 amplitudeMultiplierMax: 2 _savedAmpMultipliers: [1 5] "
       "_savedFreqMultipliers: [1 1] baseWave: !SineWaveGenerator {}}",
       {{0.25, 1 + 5 + 10}}},
      {"!WaveCombiner {}", {{1, 0}}},
      {"!WaveCombiner {waveGenerators: [{" + one + "{number: 3}} none {} {mode: Multiply " + one + "{number: 4}}]}",
       {{1, 12}}},
      {"!WaveCombiner {waveGenerators: [{mode: Max " + one + "{number: -3}}]}", {{1, 0}}},
      {"!WaveCombiner {waveGenerators: [{mode: Min " + one + "{number: -3}}]}", {{1, -3}}},
  };
  for (const auto& [text, points] : cases) {
    auto wave = Wave(text);
    ASSERT_TRUE(wave) << text << rt::Join("\n", log.Lines());
    for (auto [t, value] : points) EXPECT_NEAR(wave->Evaluate(t), value, 1e-4) << text << " at " << t;
  }
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
}

TEST_F(RandomizersTest, NoiseFollowsItsSeedOrChance) {
  auto noise = rt::Cast<SimplexNoiseGenerator>(Wave("!SimplexNoiseGenerator {_amplitude: 2 _offset: 1}"));
  EXPECT_EQ(noise->Evaluate(0.3f), 2 * SimplexNoise::Generate(1.3f));
  noise->seed = 7;
  EXPECT_EQ(noise->Evaluate(0.3f), 2 * SimplexNoise::Generate(1.3f, SimplexNoise::MakePerm(7)));
  EXPECT_EQ(noise->Clone()->Evaluate(0.3f), noise->Evaluate(0.3f));

  auto loud = Wave("!RandomNoiseGenerator {_amplitude: 5}");
  std::set<float> values;
  for (int i = 0; i < 300; ++i) values.insert(loud->Evaluate(0));
  EXPECT_EQ(*values.begin(), -1);
  EXPECT_EQ(*values.rbegin(), 1);
  EXPECT_GT(values.size(), 2);
}

TEST_F(RandomizersTest, RandomOctavesKeepTheirShapeUntilRefreshedAndSaveIt) {
  auto holder = Author(
      "wave: !Quillfox.Lib.RandomOctaveWaveGenerator {amplitudeMultiplierMax: 9 "
      "baseWave: !Quillfox.Lib.SineWaveGenerator {}}");
  auto wave = rt::Cast<RandomOctaveWaveGenerator>(holder->wave);
  float first = wave->Evaluate(0.25f);
  EXPECT_EQ(wave->Evaluate(0.25f), first);
  wave->SaveRandomResult();
  EXPECT_EQ(rt::Copy(holder)->wave->Evaluate(0.25f), first);
  wave->RefreshMultipliers();
  EXPECT_NE(wave->Evaluate(0.25f), first);
}

TEST_F(RandomizersTest, OctavesAreClonedAndHaveALimit) {
  auto wave = rt::Cast<OctaveWaveGenerator>(
      Wave("!OctaveWaveGenerator {octaves: 3 persistence: 0.3 overAllAmplitude: 2 overAllFrequency: 5 "
           "baseWave: !SineWaveGenerator {}}"));
  auto copy = wave->Clone();
  float before = wave->Evaluate(0.01f);
  wave->baseWave->SetAmplitude(9);
  EXPECT_EQ(copy->Evaluate(0.01f), before);
  for (std::string kind : {"!Octave", "!RandomOctave"}) {
    EXPECT_THROW(Wave(kind + "WaveGenerator {octaves: 2000000000 baseWave: !SineWaveGenerator {}}")->Evaluate(1),
                 rt::ArgumentOutOfRangeException);
  }
}

TEST_F(RandomizersTest, ACombinerThatContainsItselfIsAnError) {
  auto combiner = rt::New<WaveCombiner>();
  combiner->waveGenerators.push_back(rt::New<WaveCombiner::CombineEntry>());
  combiner->waveGenerators[0]->generator = combiner;
  EXPECT_THROW(combiner->Evaluate(0), rt::InvalidOperationException);
  combiner->waveGenerators.clear();
  EXPECT_EQ(combiner->Evaluate(0), 0);
}

TEST_F(RandomizersTest, EveryRandomizerDrawsWithItsAuthoredDefaults) {
  int count = 0;
  for (const rt::Type* type : rt::Type::FindSubclasses(IValueRandomizer::StaticType())) {
    if (type->IsAbstract() || type->IsInterface()) continue;
    auto randomizer = Author(fmt::format("randomizer: !{} {{}}", type->GetFullName()))->randomizer;
    randomizer->Initialize(Context(), false);
    randomizer->Generate();
    randomizer->Reset();
    ++count;
  }
  EXPECT_EQ(count, 22);
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
}

TEST_F(RandomizersTest, DrawsStayWithinTheirBounds) {
  auto ints = rt::New<IntRangeRandomizer>();
  ints->minInclusive->SetValue(2), ints->maxExclusive->SetValue(5);
  InitializeContext ctx = Context();
  ints->Initialize(ctx, false);
  EXPECT_TRUE(ints->GetCurrentContext().IsValid());
  auto drawn = Draw<int>(*ints, 200);
  EXPECT_EQ(std::set(drawn.begin(), drawn.end()), (std::set{2, 3, 4}));

  auto vectors = rt::New<Vector3RangeRandomizer>();
  vectors->minInclusive = Basic::Vector3({1, 5, -2}), vectors->maxInclusive = Basic::Vector3({2, 5, -3});
  auto points = Draw<rt::Vector3>(*vectors, 50);
  for (rt::Vector3 v : points) EXPECT_TRUE(v.x >= 1 && v.x <= 2 && v.y == 5 && v.z >= -3 && v.z <= -2);
  EXPECT_NE(points[0], points[1]);

  auto rgb = rt::New<ColorRGBRandomizer>();
  rgb->redRange->SetValue({0.5f, 0}), rgb->greenRange->SetValue({51, 255}), rgb->alphaRange = nullptr;
  for (rt::Color c : Draw<rt::Color>(*rgb, 50)) EXPECT_TRUE(c.r == 0 && c.g >= 0.2f && c.g <= 1 && c.a == 1);

  auto hsv = rt::New<ColorHSVRandomizer>();
  hsv->hueRange->SetValue({0, 0}), hsv->saturationRange->SetValue({1, 1}), hsv->valueRange->SetValue({0.5f, 0.5f});
  hsv->alphaRange = nullptr;
  EXPECT_EQ(Draw<rt::Color>(*hsv, 1)[0], (rt::Color{0.5f, 0, 0, 1}));
  hsv->valueRange = Basic::Vector2({0, 1}, true);
  EXPECT_THROW(hsv->Initialize(Context(), false), VariableInvalidException);
}

TEST_F(RandomizersTest, ChancesHaveTheirRateAndTheAdvancedOneNoLongStreaks) {
  auto simple = rt::New<SimplePossibility>();
  auto advanced = rt::New<AdvancedPossibility>();
  simple->possibility = advanced->possibility = Basic::Float(0);
  for (float p : {-1.f, 0.03f, 0.25f, 0.52f, 0.975f, 2.f}) {
    simple->possibility->SetValue(p);
    EXPECT_NEAR(std::ranges::count(Draw<bool>(*simple, 10000), true) / 1e4, rt::Clamp01(p), 0.03) << p;
    EXPECT_NEAR(std::ranges::count(Draw<bool>(*advanced, 10000), true) / 1e4, rt::Clamp01(p), 0.03) << p;
  }
  // At one half the chance grows by 0.302 with each draw, so the fourth is certain.
  advanced->possibility->SetValue(0.5f);
  auto halves = Draw<bool>(*advanced, 2000);
  EXPECT_TRUE(std::ranges::search_n(halves, 4, false).empty());
  int hitsAfterReset = 0;
  for (int i = 0; i < 10000; ++i) advanced->Reset(), hitsAfterReset += Draw<bool>(*advanced, 1)[0];
  EXPECT_NEAR(hitsAfterReset / 1e4, 0.302, 0.03);
}

TEST_F(RandomizersTest, OrderedPicksWrapAroundAndSeeTheListItself) {
  auto list = NewList<int>({1, 2, 3});
  auto ordered = Picker(Mode::Ordered, list), reverse = Picker(Mode::RevereseOrdered, list);
  auto simple = Picker(Mode::Simple, list);
  EXPECT_EQ(Draw<int>(*ordered, 5), (std::vector{1, 2, 3, 1, 2}));
  EXPECT_EQ(Draw<int>(*reverse, 5), (std::vector{3, 2, 1, 3, 2}));
  reverse->Reset();
  EXPECT_EQ(Draw<int>(*reverse, 1)[0], 3);
  simple->Generate();
  list->Add(4);
  EXPECT_EQ(Draw<int>(*ordered, 3), (std::vector{3, 4, 1}));
  EXPECT_EQ(std::ranges::max(Draw<int>(*simple, 200)), 3);
  simple->Reset();
  EXPECT_EQ(std::ranges::max(Draw<int>(*simple, 200)), 4);
  ordered->mode = Mode::RevereseOrdered;
  EXPECT_EQ(Draw<int>(*ordered, 2), (std::vector{4, 3}));
}

TEST_F(RandomizersTest, ShuffledPicksUseEachItemOnceAndNeverRepeat) {
  auto drawn = Draw<int>(*Picker(Mode::Exclusive, NewList<int>({1, 2, 3})), 600);
  std::set<std::vector<int>> orders;
  for (auto cycle = drawn.begin(); cycle != drawn.end(); cycle += 3) {
    EXPECT_EQ(std::set(cycle, cycle + 3), (std::set{1, 2, 3}));
    orders.emplace(cycle, cycle + 3);
  }
  EXPECT_EQ(orders.size(), 6);
  EXPECT_EQ(std::ranges::adjacent_find(drawn), drawn.end());
  EXPECT_EQ(Draw<int>(*Picker(Mode::Exclusive, NewList<int>({7})), 3), (std::vector{7, 7, 7}));
}

TEST_F(RandomizersTest, PicksFromNothingAndFromWrongSources) {
  for (Mode mode : {Mode::Simple, Mode::Exclusive}) {
    EXPECT_EQ(Draw<int>(*Picker(mode, NewList<int>()), 2), (std::vector{0, 0}));
    EXPECT_EQ(Draw<int>(*Picker(mode, nullptr), 2), (std::vector{0, 0}));
  }
  EXPECT_THROW(Picker(Mode::Ordered, nullptr)->Generate(), rt::NullReferenceException);
  EXPECT_THROW(Picker(Mode::RevereseOrdered, NewList<int>())->Generate(), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(Picker(Mode(4), NewList<int>({1}))->Generate(), rt::IndexOutOfRangeException);
  auto filledLater = NewList<int>();
  auto picker = Picker(Mode::Simple, filledLater);
  picker->Generate();
  filledLater->Add(7);
  EXPECT_THROW(picker->SetSource(Basic::FloatList(NewList<float>())), rt::NotSupportedException);
  EXPECT_EQ(Draw<int>(*picker, 1)[0], 7);
  EXPECT_EQ(rt::New<ItemFromListRandomizerQuaternion>()->GetLastValue()->GetValue(), rt::Quaternion());
}

template <class T>
const rt::Type* Of() {
  return &rt::TypeOf<T>();
}

TEST_F(RandomizersTest, ToolsLearnWhichClassesFit) {
  const rt::Type* floats = Of<FloatRangeRandomizer>();
  EXPECT_TRUE(RandomizerUtil::IsValueTypeMatch(floats, Of<FloatRef>()));
  EXPECT_FALSE(RandomizerUtil::IsValueTypeMatch(floats, Of<IntRef>(), true));
  EXPECT_TRUE(RandomizerUtil::IsValueTypeMatch(Of<SimplePossibility>(), Of<AdvancedPossibility>()));
  EXPECT_TRUE(RandomizerUtil::IsElementTypeMatch(floats, Of<FloatListRef>()));
  EXPECT_FALSE(RandomizerUtil::IsElementTypeMatch(floats, Of<IntListRef>(), true));
  const std::tuple<const rt::Type*, const rt::Type*, const char*> refused[] = {
      {Of<FloatRef>(), Of<FloatListRef>(), "Quillfox.FloatRef未实现IValueRandomizer接口"},
      {Of<ItemFromListRandomizerFloat>(), Of<FloatListRef>(), "未实现IValueRandomizer<>接口"},
      {floats, Of<FloatRef>(), "不是集合类型变量"},
      {floats, Of<FloatMapRef>(), "无法获取集合元素类型"},
      {floats, nullptr, "null."}};
  for (auto [randomizer, collection, message] : refused) {
    EXPECT_FALSE(RandomizerUtil::IsElementTypeMatch(randomizer, collection));
    try {
      RandomizerUtil::IsElementTypeMatch(randomizer, collection, true);
      ADD_FAILURE() << message;
    } catch (const rt::ArgumentException& e) {
      EXPECT_TRUE(e.GetMessage().ends_with(message)) << e.GetMessage();
    }
  }
  std::array lists{&RandomizerUtil::listRandomizerGenType()}, numbers{Of<float>()};
  EXPECT_TRUE(ValueRandomizerUtil::IsBaseTypeInFilter(*Of<ItemFromListRandomizerBool>(), lists));
  EXPECT_FALSE(ValueRandomizerUtil::IsBaseTypeInFilter(*floats, lists));
  EXPECT_TRUE(ValueRandomizerUtil::IsValueTypeInFilter(*floats, numbers));
  EXPECT_FALSE(ValueRandomizerUtil::IsValueTypeInFilter(*Of<IntRangeRandomizer>(), numbers));
}

template <class Entry = ValueMapEntryBasic>
rt::Ref<Entry> NewEntry(auto result, auto min, auto max) {
  auto entry = rt::New<Entry>();
  entry->result = result, entry->min = min, entry->max = max;
  return entry;
}

TEST_F(RandomizersTest, TheMapperFindsThePlaceInItsRange) {
  const struct {
    float lo, hi, source, expected;
  } cases[] = {{10, 20, 15, 50}, {10, 20, 25, 100}, {10, 20, -5, 0}, {20, 10, 15, 0},           {20, 10, 21, 100},
               {5, 5, 4, 0},     {5, 5, 5, 100},    {0, 1, NAN, 0},  {0, INFINITY, INFINITY, 0}};
  for (auto [lo, hi, source, expected] : cases) {
    auto entry = NewEntry(Basic::Float(-1), Basic::Float(0), Basic::Float(100));
    entry->customRange->SetValue(true), entry->rangeMin->SetValue(lo), entry->rangeMax->SetValue(hi);
    entry->Initialize(Context(), false);
    entry->source->SetValue(source);
    EXPECT_EQ(entry->result->GetRawValue().Get<float>(), expected) << lo << ".." << hi << " at " << source;
  }
}

TEST_F(RandomizersTest, TheMapperBlendsEachKind) {
  auto map = [&](auto entry, float source) {
    entry->source->SetValue(source);
    entry->Initialize(Context(), false);
    return entry->result->GetRawValue();
  };
  EXPECT_EQ(map(NewEntry(Basic::Int(0), Basic::Int(0), Basic::Int(10)), 0.99f), rt::Box(9));
  EXPECT_EQ(map(NewEntry(Basic::Vector2({}), Basic::Vector2({}), Basic::Vector2({2, 4})), 1.5f),
            rt::Box(rt::Vector2{2, 4}));
  auto turn = [](float degrees) { return Basic::Quaternion(rt::Quaternion::Euler(0, degrees, 0)); };
  EXPECT_NEAR(map(NewEntry(turn(0), turn(0), turn(120)), 0.25f).Get<rt::Quaternion>().GetEulerAngles().y, 30, 0.01);
  auto ease = [](float power) { return Basic::EaseEval(rt::New<PowerEase>(power)); };
  EXPECT_EQ(map(NewEntry<ValueMapEntryEase>(Basic::Float(0), ease(1), ease(2)), 0.5f), rt::Box(0.375f));
  auto plain = [](rt::Color color) {
    auto gradient = rt::New<rt::Gradient>();
    gradient->colorKeys = {{color, 0}};
    return rt::New<GradientRef>(rt::New<BasicGradientRefType>(gradient));
  };
  EXPECT_EQ(map(NewEntry<ValueMapEntryGradient>(Basic::Color({}), plain({1, 0, 0, 1}), plain({0, 0, 1, 1})), 0.25f),
            rt::Box(rt::Color{0.75f, 0, 0.25f, 1}));
}

TEST_F(RandomizersTest, AWrongEntryLeavesOneRecordAndRests) {
  auto text = Basic::String("");
  const std::pair<rt::Ref<ValueMapEntry>, const char*> cases[] = {
      {NewEntry(nullptr, Basic::Int(0), Basic::Int(1)), "result尚未初始化"},
      {NewEntry(Basic::Int(0, true), Basic::Int(0), Basic::Int(1)), "变量result无法满足可写的要求"},
      {NewEntry(Basic::Int(0), Basic::Int(0), nullptr), "max字段尚未初始化"},
      {NewEntry(Basic::Int(0), Basic::Float(0), Basic::Int(1)), "result类型和min类型不匹配"},
      {NewEntry(Basic::Int(0), Basic::Int(0), Basic::Float(1)), "result类型和max类型不匹配"},
      {NewEntry(text, text, text), "result的类型：Quillfox.StringRef不是受支持的类型"}};
  for (const auto& [entry, message] : cases) {
    InitializeContext ctx = Context();
    entry->Initialize(ctx, false);
    entry->source->SetValue(1);
    entry->CheckValueChanges();
    ASSERT_EQ(ctx.ErrorCollector->GetErrors().size(), 1) << message;
    EXPECT_EQ(rt::MessageOf(ctx.ErrorCollector->GetErrors()[0]->GetException()), message);
  }
}

TEST_F(RandomizersTest, AnAuthoredMapperListensOrPolls) {
  auto entry = [](const char* result, const char* polls) {
    return fmt::format(R"(
      - source: !Quillfox.FloatRef &level{1}
        activePolling: {{_referenceType: !Quillfox.BasicBoolRefType {{val: {1}}}}}
        result: !Quillfox.Vector3Ref
          _referenceType: !Quillfox.CompValVector3RefType {{targetObject: &place propertyName: {0}}}
        min: !Quillfox.Vector3Ref {{}}
        max: !Quillfox.Vector3Ref {{_referenceType: !Quillfox.BasicVector3RefType {{val: (4 4 4)}}}})",
                       result, polls);
  };
  auto object = Load(
      "object Lamp\n  Transform &place\n  Quillfox.Lib.ValueMapper\n    _entries:" + entry("localPosition", "false") +
      entry("localScale", "true") + "\n  Quillfox.Lib.Authored\n    variables: [&levelfalse &leveltrue]\n");
  ASSERT_EQ(log.Lines(), std::vector<std::string>());
  auto place = object->GetTransform();
  EXPECT_EQ(place->GetLocalScale().x, 0);
  for (const auto& level : object->GetComponent<Authored>()->variables) level->SetRawValue(0.5f);
  EXPECT_EQ(place->GetLocalPosition().x, 2);
  EXPECT_EQ(place->GetLocalScale().x, 0);
  Frames(1);
  EXPECT_EQ(place->GetLocalScale().x, 2);
  place->SetLocalScale({9, 9, 9});
  Frames(1);
  EXPECT_EQ(place->GetLocalScale().x, 9);
}

TEST_F(RandomizersTest, WhatHasLostItsSourceStaysAsItIs) {
  auto house = Load(R"(object House
  Quillfox.Lib.Authored &house
  Quillfox.Lib.ValueMapper
    _entries:
      - source: {_referenceType: !Quillfox.CompValFloatRefType {targetObject: &lantern propertyName: number}}
        activePolling: {_referenceType: !Quillfox.BasicBoolRefType {val: true}}
        result: !Quillfox.FloatRef {_referenceType: !Quillfox.CompValFloatRefType {targetObject: &house propertyName: number}}
        min: !Quillfox.FloatRef {}
        max: !Quillfox.FloatRef {_referenceType: !Quillfox.BasicFloatRefType {val: 4}}
  object Lantern
    Quillfox.Lib.Authored &lantern
      number: 0.5
)");
  EXPECT_EQ(house->GetComponent<Authored>()->number, 2);
  house->GetTransform()->GetChild(0)->GetSceneObject()->DestroyImmediate();
  Frames(1);
  EXPECT_EQ(house->GetComponent<Authored>()->number, 2);
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
}

}  // namespace

RT_CLASS(Authored, RT_BASES(rt::Component), RT_FIELD(wave).With(rt::ByReference),
         RT_FIELD(randomizer).With(rt::ByReference), RT_FIELD(variables).With(rt::ByReference), RT_FIELD(number));

}  // namespace Quillfox::Lib
