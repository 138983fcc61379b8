#include <fmt/format.h>

#include <set>

#include "scripting/quilox/lib/instructions/tests/Cases.h"
#include "scripting/quilox/lib/randomizers/ListRandomizers.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"

namespace instructions_test {

namespace Lib = Quillfox::Lib;
using Basic = Quillfox::VRef::Basic;
using Values = InstructionTest;

TEST_F(Values, TruthTables) {
  const Case tables[] = {{"AND", "0001"}, {"NAND", "1110"}, {"OR", "0111"},     {"NOR", "1000"},
                         {"XOR", "0110"}, {"XNOR", "1001"}, {"Equals", "1001"}, {"NotEquals", "0110"}};
  for (auto [method, table] : tables) {
    for (int i = 0; i < 4; ++i) {
      EXPECT_EQ(Run(fmt::format("Bool2Operation method={} a={} b={} resultRef=false", method, i > 1, i % 2 == 1)),
                table[i] == '1' ? "Success resultRef=true" : "Failed")
          << method << i;
    }
  }
  Check({
      {"Bool2Operation method=AND a=false b=null", "Failed"},
      {"Bool2Operation method=NOR a=true b=null alwaysSuccess=true", "Success a=false resultRef=false"},
      {"Bool1Operation method=Flip boolVal=true", "Failed boolVal=false result=false"},
      {"Bool1Operation method=Set boolVal=true result=false", "Success result=true"},
      {"BoolComparison a=true method=NotEquals b=false", "Success result=true"},
      {"BoolComparison a=true b=false result=true", "Failed result=false"},
      {"BoolComparison result=!true", "Error VariableInvalid 变量result无法满足可写的要求"},
      {"MultiBoolComparison bools=[true,false] result=true", "Failed result=false"},
      {"MultiBoolComparison bools=[0.0,0.5] method=Or", "Success result=true"},
      {"MultiBoolComparison bools=[2,-1]", "Success result=true"},
      {"MultiBoolComparison bools=[] method=Or", "Failed"},
      {"MultiBoolComparison bools=['a']", "Error InvalidCast 不支持的变量类型"},
  });
}

TEST_F(Values, Arithmetic) {
  Check({
      {"Number2Operation method=Divide a=7 b=-2 result=9", "Success result=-3"},
      {"Number2Operation method=Mod a=-7 b=2 result=9", "Success result=-1"},
      {"Number2Operation method=Divide a=7 b=0 result=9", "Success result=0"},
      {"Number2Operation method=Mod a=7 b=0 result=9", "Success result=7"},
      {"Number2Operation method=Divide a=-2147483648 b=-1 result=9", "Success result=-2147483648"},
      {"Number2Operation method=Mod a=-2147483648 b=-1 result=9", "Success result=0"},
      {"Number2Operation method=Add a=2147483647 b=1 result=9", "Success result=-2147483648"},
      {"Number2Operation method=Divide a=7 b=2 result=9.0", "Success result=3"},
      {"Number2Operation method=Divide a=7.5 b=2 result=9", "Success result=3"},
      {"Number2Operation method=Add a=2 b=0.9999 result=9", "Success result=3"},
      {"Number2Operation method=Subtract a=1 b=3.9999 result=9", "Success result=-2"},
      {"Number2Operation method=Divide a=1.0 b=0 result=9.0", "Success result=inf"},
      {"Number2Operation method=Mod a=-7.5 b=2 result=9.0", "Success result=-1.5"},
      {"Number2Operation method=Mod a=1.0 b=0 result=9", "Success result=-2147483648"},
      {"Number2Operation method=Min a=1.5 b=2 result=9.0", "Success result=1.5"},
      {"Number2Operation method=Max a=1 b=2 result=9", "Success result=2"},
      {"Number2Operation method=Multiply a=5 b=3 result=9 minMaxEnabled=true max=10.9", "Success result=10"},
      {"Number2Operation method=Multiply a=5 b=3 result=9 minMaxEnabled=true max=1e20", "Success result=15"},
      {"Number2Operation a=-5.0 b=3 result=9.0 minMaxEnabled=true min=-0.5", "Success result=-0.5"},
      {"Number2Operation a=1 b=1 result=9 minMaxEnabled=true min=5 max=2", "Error ArgumentOutOfRange"},
      {"Number2Operation a=1 b=1 result=9 minMaxEnabled=true max=inf", "Error Argument max is infinity or nan"},
      {"Number2Operation a=1 b='1' result=9", "Error NotSupported b: $StringRef, is neither InfRef nor FloatRef"},
      {"Number2Operation a=1 b=1 result=!9", "Error NotSupported result is readonly"},
      {"Number2Operation method=7 a=1 b=1 result=9", "Error InvalidOperation"},
      {"Number1Operation method=Flip number=5 result=0.0", "Success result=-5"},
      {"Number1Operation method=Abs number=-2.7 result=0", "Success result=2"},
      {"Number1Operation method=Abs number=-2147483648 result=0", "Success result=-2147483648"},
      {"Number1Operation method=Clamp01 number=4 result=0", "Success result=1"},
      {"Number1Operation method=4 number=4 result=0", "Failed"},
      {"Number1Operation number=4", "Error NullReference"},
      {"Number1Operation result=4", "Error NotSupported 当前变量只支持：int和float类型"},
      {"Number1Operation number=4 result=true", "Error InvalidOperation result变量类型只支持int或float"},
      {"NumberComparison a=1 b=1.05 tolerance=0.1", "Success result=true"},
      {"NumberComparison method=NotEqual a=1.0 b=1.05 tolerance=0.1", "Failed"},
      {"NumberComparison a=16777216 b=16777217 tolerance=5", "Failed"},
      {"NumberComparison method=NotEqual a=nan b=1 result=true", "Failed result=false"},
      {"NumberComparison method=GreaterThan a=2 b=2", "Failed"},
      {"NumberComparison method=GreaterEqualThan a=2 b=2.0", "Success result=true"},
      {"NumberComparison method=LessThan a=1 b=2", "Success result=true"},
      {"NumberComparison method=LessEqualThan a=3 b=2", "Failed"},
      {"NumberComparison a=true b=2", "Error NotSupported"},
      {"NumberLerp from=2 to=4 percent=3", "Success result=4"},
      {"NumberLerp method=LerpUnclamped from=2 to=4 percent=3", "Success result=8"},
      {"NumberLerp method=LerpAngle from=350 to=10 percent=0.5", "Success result=360"},
      {"NumberLerp method=LerpAngle from=10 to=350 percent=1", "Success result=-10"},
      {"NumberLerp method=SmoothStep from=0 to=32 percent=0.25", "Success result=5"},
      {"NumberLerp method=InverseLerp from=2 to=6 result=3", "Success percent=0.25"},
      {"NumberLerp method=InverseLerp from=2 to=2 percent=1 result=3", "Success percent=0"},
      {"NumberMinMaxOperation origin=12 min=0 max=10 result=0", "Success result=10"},
      {"NumberMinMaxOperation origin=-3 min=1.5 max=10 result=0", "Success result=1"},
      {"NumberMinMaxOperation origin=1 min=0 result=0", "Error NullReference 指令异常，变量为空！"},
      {"NumberMinMaxOperation origin=1 min=0 max='a' result=0", "Error InvalidCast 指令异常，类型不合法！"},
      {"MultiNumberOperation numbers=[-5.0,-2.0,-9.0] method=Max", "Success result=-2"},
      {"MultiNumberOperation numbers=[5,2,9] method=Min", "Success result=2"},
      {"MultiNumberOperation numbers=[1,2] method=Average", "Success result=1"},
      {"MultiNumberOperation numbers=[1.0,2.0] method=Average", "Success result=1.5"},
      {"MultiNumberOperation numbers=[2147483647,2147483647]", "Success result=-2"},
      {"MultiNumberOperation numbers=[7] method=Random", "Success result=7"},
      {"MultiNumberOperation numbers=[] method=Average result=4", "Success result=0"},
      {"MultiNumberOperation numbers=4", "Error InvalidCast 不支持的变量类型"},
  });
}

TEST_F(Values, Colours) {
  Check({
      {"ColorSetValue val=(1,0,0,0.5)", "Success target=(1,0,0,0.5)"},
      {"ColorLerp from=(0,0,0,0) to=(1,0.5,0,1) percent=2", "Success result=(1,0.5,0,1)"},
      {"ColorLerp method=ClassicUnclamped from=(0,0,0,0) to=(1,0.5,0,1) percent=2", "Success result=(2,1,0,2)"},
      {"ColorLerp method=Perceptual from=(0,0,0,0.5) to=(1,1,1,0.5) percent=0.5",
       "Success result=(0.125,0.125,0.125,1)"},
      {"ColorLerp method=Perceptual from=(0,0,0,1) to=(0.2,0.5,0.9,1) percent=2", "Success result=(0.2,0.5,0.9,1)"},
      {"ColorLerp method=PerceptualUnclamped from=(0,0,0,1) to=(0,0,1,1) percent=2", "Success result=(0,0,8,1)"},
      {"ColorLerp method=4", "Error NotSupported"},
      {"ColorFromGradient", "Error NullReference"},
  });
  auto gradient = rt::New<rt::Gradient>();
  gradient->colorKeys = {{{1, 0, 0, 1}, 0}, {{0, 0, 1, 1}, 1}};
  auto read = Make("ColorFromGradient t=0.25");
  Put(read, "gradient", rt::New<Quillfox::GradientRef>(rt::New<Quillfox::BasicGradientRefType>(gradient)));
  EXPECT_EQ(Step(read), "Success result=(0.75,0,0.25,1)");
}

TEST_F(Values, VectorsAndRotations) {
  Check({
      {"Vector2Operation a=(1,2) b=(10,20,30,40) resultVec=(9,9,9)", "Success resultVec=(11,22,0)"},
      {"Vector2Operation method=Minus a=(1,2,3,4) b=(1,1) resultVec=(9,9,9,9)", "Success resultVec=(0,1,3,4)"},
      {"Vector2Operation method=Multiply a=(1,2,3) b=(2,3,4) resultVec=(9,9)", "Success resultVec=(2,6)"},
      {"Vector2Operation method=Divide a=(1,2,3) b=(0,2,0) resultVec=(9,9,9)", "Success resultVec=(0,1,0)"},
      {"Vector2Operation method=Divide a=(1,2) b=(0,2) resultVec=(9,9,9)", "Success resultVec=(inf,1,0)"},
      {"Vector2Operation method=Cross a=(1,0,0) b=(0,1) resultVec=(9,9,9)", "Success resultVec=(0,0,1)"},
      {"Vector2Operation method=Max a=(1,5) b=(2,3) resultVec=(9,9)", "Success resultVec=(2,5)"},
      {"Vector2Operation method=Min a=(1,5) b=(2,3) resultVec=(9,9)", "Success resultVec=(1,3)"},
      {"Vector2Operation method=Project a=(1,2,3) b=(0,2,0) resultVec=(9,9,9)", "Success resultVec=(0,2,0)"},
      {"Vector2Operation method=Project a=(1,2,3) b=(0,0,0) resultVec=(9,9,9)", "Success resultVec=(0,0,0)"},
      {"Vector2Operation method=Project a=(1,2,3,4) b=(0,0) resultVec=(9,9)", "Success resultVec=(nan,nan)"},
      {"Vector2Operation method=ProjectOnPlane a=(1,2,3) b=(0,2,0) resultVec=(9,9,9)", "Success resultVec=(1,0,3)"},
      {"Vector2Operation method=Reflect a=(1,-2) b=(0,1) resultVec=(9,9)", "Success resultVec=(1,2)"},
      {"Vector2Operation method=Cross a=(1,0) b=(0,1) resultVec=(9,9,9)", "Error NotSupported"},
      {"Vector2Operation method=Reflect a=(1,0,0,0) b=(0,1) resultVec=(9,9)", "Error NotSupported"},
      {"Vector2Operation a=(1,0) b=1 resultVec=(9,9)", "Error InvalidOperation b仅支持Vector2/3/4"},
      {"Vector1Operation vec=(3,4) resultVec=(9,9)", "Success resultVec=(0.6,0.8)"},
      {"Vector1Operation vec=(0,0,0) resultVec=(9,9,9)", "Success resultVec=(0,0,0)"},
      {"Vector1Operation vec=(3,4) resultVec=(9,9,9)", "Error"},
      {"Vector1Operation method=Magnitude vec=(3,4) resultVec=!(9,9)", "Success resultFloat=5"},
      {"Vector1Operation method=SqrMagnitude vec=(1,1,1,2)", "Success resultFloat=7"},
      {"Vector1Operation method=Magnitude vec=(3,4) resultFloat=!1", "Error VariableInvalid"},
      {"Vector2FloatOperation a=(1,0) b=(0,1,5)", "Success resultFloat=90"},
      {"Vector2FloatOperation a=(1,0,0,0) b=(0,1)", "Error NotSupported"},
      {"Vector2FloatOperation method=Distance a=(1,1) b=(4,5,7)", "Success resultFloat=5"},
      {"Vector2FloatOperation method=Dot a=(1,2,3,4) b=(1,1,1,1)", "Success resultFloat=10"},
      {"VectorLerp to=(1,2,3,4) percent=2", "Success result=(1,2,3,4)"},
      {"VectorLerp method=LerpUnclamped to=(1,2,3,4) percent=2", "Success result=(2,4,6,8)"},
      {"VectorLerp method=Slerp from=(1,0,0,7) to=(0,2,0,7) percent=2", "Success result=(0,2,0,0)"},
      {"VectorLerp method=SlerpUnclamped from=(1,0,0,7) to=(0,2,0,7) percent=2", "Success result=(-3,0,0,0)"},
      {"VectorMinMaxOperation origin=(5,-5,20,11) max=(10,10,10,10) isOperateZ=false", "Success result=(5,0,20,10)"},
      {"VectorSetValue val=(1,2) target=(9,9,9)", "Success target=(1,2,0)"},
      {"VectorSetValue val=1 target=(9,9,9)", "Error NotSupported"},
      {"VectorSetXYZW y=5 w=6 target=(1,2,3)", "Success target=(1,5,3)"},
      {"Quaternion1Operation method=Normalize quat=(0,0,0,0) result=(1,0,0,0)", "Success result=(0,0,0,1)"},
      {"Quaternion1Operation method=Inverse quat=(0.6,0,0,0.8)", "Success quat=(-0.6,0,0,0.8) result=(-0.6,0,0,0.8)"},
      {"Quaternion2Operation a=(0,10,0) b=(0,70,0)", "Success result=60"},
      {"Quaternion2Operation method=Dot b=(0.6,0,0,0.8)", "Success result=0.8"},
      {"Quaternion2Operation method=RotateTowards b=(0,90,0) maxDeg=-60", "Success resultQuat=(0,-0.5,0,0.866)"},
      {"Quaternion2Operation method=RotateTowards b=(0,60,0) maxDeg=90", "Success resultQuat=(0,0.5,0,0.866)"},
      {"Quaternion2Vec3Operation a=(1,0,0) b=(0,1,0)", "Success result=(0,0,0.7071,0.7071)"},
      {"Quaternion2Vec3Operation method=LookRotation a=(1,0,0) b=(0,1,0)", "Success result=(0,0.7071,0,0.7071)"},
      {"Quaternion2Vec3Operation method=LookRotation a=(1,1,0)", "Success result=(-0.2706,0.6533,0.2706,0.6533)"},
      {"QuaternionFromEuler eulerAngle=(0,90,0)", "Success target=(0,0.7071,0,0.7071)"},
      {"QuaternionLerp to=(0,60,0) percent=2", "Success result=(0,0.5,0,0.866)"},
      {"QuaternionLerp method=LerpUnclamped to=(0,1,0,0) percent=2", "Success result=(0,0.8944,0,-0.4472)"},
      {"QuaternionLerp method=SlerpUnclamped to=(0,30,0) percent=2", "Success result=(0,0.5,0,0.866)"},
      {"QuaternionVecOperation left=(0,0,90) right=(1,0) result=(9,9,9,9)", "Success result=(0,1,0,0)"},
      {"QuaternionVecOperation right=(1,0) result=1", "Error NotSupported right变量只支持Vector2/3/4"},
  });
}

TEST_F(Values, Texts) {
  Check({
      {"FloatToString number=3.14159 precision=2", "Success target='3.14'"},
      {"FloatToString number=3.14159 precision=-1", "Success"},
      {"FloatToString number=1 precision=2000000000", "Error Format"},
      {"StringConcat target=5", "Success result='5'"},
      {"StringConcat str=' m' target=1.5 targetAsPrefix=true", "Success result='1.5 m'"},
      {"StringConcat str='a' target=none", "Success"},
      {"StringFormat format='{0,3}|{1:F2}|{2}' list=[7,0.5,none]", "Success result='  7|0.50|'"},
      {"StringFormat format='{3}' list=[1,2] result='old'", "Success result=''"},
      {"StringFormat format='{0' list=[1] successAnyway=false", "Failed"},
      {"StringFormat format='{0,2000000000}' list=[1] successAnyway=false", "Failed"},
      {"StringFormat format='a' list=[null]", "Error NullReference"},
      {"StringFormat format='a' list=[!1]", "Error VariableInvalid 变量data无法满足可写的要求"},
      {"StringGetLength str='字😀'", "Success result=3"},
      {"StringIsEmpty str='  '", "Success result=true"},
      {"StringIsEmpty str='a' result=true", "Success result=false"},
      {"StringJoin list=['a',none,'c'] separator=', '", "Success result='a, , c'"},
      {"StringJoin list=[1,2]", "Success result='12'"},
      {"StringJoin list=[]", "Failed"},
      {"StringJoin list=3 successAnyway=true", "Success result=''"},
      {"StringReplace str='a.b.' from='.'", "Success str='ab'"},
      {"StringReplace str='a' from=''", "Error Argument"},
      {"StringReplace str='1a 2b' from='(\\d)(?<c>\\w)' fromIsRegex=true replacement='${c}$1'", "Success str='a1 b2'"},
      {"StringReplace str='a' from='(' fromIsRegex=true replacement=''", "Error Argument"},
      {"StringReplace str='a' from='a' fromIsRegex=true", "Error ArgumentNull"},
      {"StringSplit source='a,,b,' separator=',' result=['old']", "Success result=['a','','b','']"},
      {"StringSplit source='a,b'", "Success result=['a,b']"},
      {"StringSplit source='  ' separator=' ' result=['old']", "Failed result=[]"},
      {"StringSubStr str='😀字ab' startIndex=2 length=2", "Success result='字a'"},
      {"StringSubStr str='abcde' startIndex=5", "Success result=''"},
      {"StringSubStr str='abcde' startIndex=6", "Failed"},
      {"StringSubStr str='abcde' startIndex=2 length=2147483647 clampLength=true", "Success result='cde'"},
      {"StringSubStr str='abcde' startIndex=2 length=10 successAnyway=true", "Success result='cde'"},
      {"StringSubStr str='abcde' startIndex=2 length=10", "Error ArgumentOutOfRange"},
      {"StringSubStr str='abcde' startIndex=-1 length=1 successAnyway=true", "Error ArgumentOutOfRange"},
  });
}

TEST_F(Values, Lists) {
  Check({
      {"ListAdd list=[1,2] item=3", "Success list=[1,2,3]"},
      {"ListAdd list=[1,2] item=3 insertIndex=0", "Success list=[3,1,2]"},
      {"ListAdd list=[1,2] item=3 insertIndex=3", "Error ArgumentOutOfRange"},
      {"ListAdd list=[1,2] item=3.0", "Error InvalidCast"},
      {"ListAdd list=[1,2] item=none", "Error"},
      {"ListAdd list=1 item=3", "Failed"},
      {"ListClear list=[1,2]", "Success list=[]"},
      {"ListIndexOf list=['a','b','b'] item='b'", "Success result=1"},
      {"ListIndexOf list=[@owner] item=@owner result=5", "Success result=0"},
      {"ListIndexOf list=[1] item=1.0", "Failed result=-1"},
      {"ListIndexOf list=none item=1 successAnyway=true", "Success"},
      {"ListContains list=[(1,2)] item=(1,2)", "Success result=true"},
      {"ListContains list=[1] item=2 result=true", "Failed result=false"},
      {"ListRemove list=[1,2,1] item=1", "Success list=[2,1]"},
      {"ListRemove list=[1] item=2", "Failed"},
      {"ListRemove list=[1] item=2 successAnyway=true", "Success"},
      {"ListRemoveAt list=[1,2,3] index=3", "Failed"},
      {"ListRemoveAt list=[1,2,3] index=3 clampIndex=true", "Success list=[1,2]"},
      {"ListRemoveAt list=[1,2,3] index=-5 clampIndex=true", "Success list=[2,3]"},
      {"ListRemoveAt list=[] clampIndex=true", "Error ArgumentOutOfRange"},
      {"ListCopy list=[1,2] result=[7]", "Success result=[1,2]"},
      {"ListCopy list=[1,2] result=7", "Error InvalidCast"},
      {"ListGetFirstItem list=[4,5] result=0", "Success result=4"},
      {"ListGetFirstItem list=[] result=7 setNullIfEmpty=true", "Success result=0"},
      {"ListGetFirstItem list=[] result=7", "Error ArgumentOutOfRange"},
      {"ListGetItem list=[4,5] result=0 index=1", "Success result=5"},
      {"ListGetItem list=[4,5] result=0 index=2 successAnyway=true", "Success"},
      {"ListGetItem list=[4,5] result=0 index=-1 successAnyway=true", "Error ArgumentOutOfRange"},
      {"ListGetItem list=[] result='a' setNullIfEmpty=true", "Success result=none"},
      {"ListGetSize list=[4,5]", "Success result=2"},
      {"ListGetSize list=4", "Error NullReference"},
      {"ListSetItem list=[4,5] value=6 index=1", "Success list=[4,6]"},
      {"ListSetItem list=[4,5] value=6 index=2", "Failed"},
      {"ListReverse list=['a','b','c','d']", "Success list=['d','c','b','a']"},
      {"ListShuffle list=[]", "Success"},
      {"ListSort list=[3,1,2] reverseAfterSort=true", "Success list=[3,2,1]"},
      {"ListSort list=[2.0,nan,-1.0]", "Success list=[nan,-1,2]"},
      {"ListSort list=[true,false]", "Success list=[false,true]"},
      {"ListSort list=['b',none,'a']", "Success list=[none,'a','b']"},
      {"ListSort list=[(1,2)]", "Success"},
      {"ListSort list=[(1,2),(0,0)]", "Error InvalidOperation"},
      {"ListSort list=4", "Error Argument 不支持的变量类型：Quillfox.IntRef"},
  });
}

TEST_F(Values, ContainsAsAConditionForgetsWhatItFound) {
  auto contains = Make("ListContains list=[1] item=1 successAnyway=true");
  auto condition = rt::Cast<Quillfox::IReevaluable>(contains);
  EXPECT_EQ(Step(contains), "Success result=true");
  EXPECT_EQ(condition->Reevaluate({}).second, Quillfox::EvalResult::Success);
  In(contains, "list")->SetRawValue({});
  EXPECT_EQ(Step(contains), "Success result=false");
  EXPECT_EQ(condition->Reevaluate({}).second, Quillfox::EvalResult::Failed);
}

TEST_F(Values, RandomizersPickFromTheInstructionsOwnList) {
  using Mode = Lib::ItemFromListRandomizer::Mode;
  auto ordered = [](Mode mode = Mode::RevereseOrdered) {
    auto picker = rt::New<Lib::ItemFromListRandomizerInt>();
    picker->mode = mode;
    picker->source = Basic::IntList(Quillfox::NewList<int>());
    return picker;
  };
  auto get = Make("ListGetItem list=[4,5] result=0 randomize=true");
  Put(get, "randomizer", ordered());
  EXPECT_EQ(Step(get), "Success result=5");
  EXPECT_EQ(Step(get), "Success result=4");
  auto pick = Make("MultiNumberOperation numbers=[4,5] method=Random");
  Put(pick, "randomizer", ordered());
  EXPECT_EQ(Step(pick), "Success result=5");
  pick = Make("MultiNumberOperation numbers=[4.0] method=Random");
  Put(pick, "randomizer", rt::New<Lib::IntRangeRandomizer>());
  EXPECT_TRUE(Step(pick).starts_with("Error InvalidCast"));

  // What has left the list is not picked any more.
  auto simple = Make("ListGetItem list=[4,5] result=0 randomize=true");
  Put(simple, "randomizer", ordered(Mode::Simple));
  pick = Make("MultiNumberOperation method=Random");
  Put(pick, "numbers", In(simple, "list"));
  Put(pick, "randomizer", ordered(Mode::Simple));
  auto random = Make("RandomValue result=0");
  auto picker = ordered(Mode::Simple);
  picker->SetSource(In(simple, "list"));
  Put(random, "randomizer", picker);
  Step(simple), Step(pick), Step(random);
  rt::Cast<Quillfox::UntypedList>(In(simple, "list")->GetRawValue().GetObject())->RemoveAt(0);
  for (int i = 0; i < 20; ++i) {
    Step(simple), Step(pick), Step(random);
    EXPECT_EQ(Show(In(simple, "result")->GetRawValue()) + Show(In(pick, "result")->GetRawValue()), "55");
    EXPECT_EQ(Show(In(random, "result")->GetRawValue()), "5");
  }

  // Nor is it later in a cycle that has begun before.
  for (Mode mode : {Mode::Exclusive, Mode::Ordered, Mode::RevereseOrdered}) {
    auto cyclic = Make("ListGetItem list=[1,2,3] result=0 randomize=true");
    Put(cyclic, "randomizer", ordered(mode));
    Step(cyclic);
    In(cyclic, "list")->SetRawValue(Quillfox::NewList<int>({7, 8}));
    int sum = 0;
    for (int i = 0; i < 2; ++i) Step(cyclic), sum += In(cyclic, "result")->GetRawValue().Get<int>();
    EXPECT_EQ(sum, 15) << rt::EnumName(mode);
  }

  auto set = Make("ListSetItem list=[0,0,0] value=1 index=99");
  Put(set, "randomizer", rt::New<Lib::IntRangeRandomizer>());
  auto shuffle = Make("ListShuffle list=[1,2,3]");
  std::set<std::string> orders;
  for (int i = 0; i < 300; ++i) {
    ASSERT_TRUE(Step(set).starts_with("Success"));
    Step(shuffle);
    orders.insert(Show(In(shuffle, "list")->GetRawValue()));
  }
  EXPECT_EQ(Show(In(set, "list")->GetRawValue()), "[1,1,1]");
  EXPECT_EQ(orders, (std::set<std::string>{"[1,2,3]", "[1,3,2]", "[2,1,3]", "[2,3,1]", "[3,1,2]", "[3,2,1]"}));

  auto draw = Make("RandomValue result=0");
  EXPECT_EQ(Step(draw), "Failed");
  Put(draw, "randomizer", In<Lib::IValueRandomizer>(get, "randomizer"));
  EXPECT_EQ(Step(draw), "Success result=5");
}

TEST_F(Values, VariablesAndMaps) {
  Check({
      {"SetVariableValue from=(1,2) to=(0,0)", "Success to=(1,2)"},
      {"SetVariableValue from=1 to=0.0", "Error InvalidCast"},
      {"SetVariableValue from=1 to=!0", "Error VariableInvalid"},
      {"VariableEquals a=none b=none", "Success result=true"},
      {"VariableEquals a=1 b=1.0", "Failed"},
      {"VariableEquals a=[1] b=[1]", "Failed"},
      {"VariableNotEquals a='x' b='x' result=true", "Failed result=false"},
      {"GetMapSize map=[1]", "Error InvalidCast"},
      {"GetMapKeys map=none", "Error NullReference"},
  });
  auto map = rt::New<Quillfox::StringKeyMapInt>();
  map->Add("b", 2);
  map->Add("a", 1);
  auto withMap = [&](const rt::Ref<Quillfox::Instruction>& instruction) {
    Put(instruction, "map", Basic::IntList(map));
    return Step(instruction);
  };
  EXPECT_EQ(withMap(Make("GetMapKeys")), "Success result=['b','a']");
  EXPECT_EQ(withMap(Make("GetMapSize")), "Success result=2");
  EXPECT_EQ(withMap(Make("MapToList result=[7]")), "Success result=[2,1]");
  EXPECT_TRUE(withMap(Make("MapToList result=['a']")).starts_with("Error InvalidCast"));
}

}  // namespace instructions_test
