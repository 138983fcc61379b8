#include "world/simworld/entity/EntityConf.h"
#include "world/simworld/serializing/DataBagManProcessor.h"
#include "world/simworld/tests/Diary.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

struct DataBagsTest : testing::Test, SavingWorld {
  static rt::Ref<DataBagManProcessor> Bags() { return DataBagManProcessor::GetInstance(); }
  rt::LogCapture log;
};

TEST_F(DataBagsTest, ABagIsSharedAndComesBackAfterARestart) {
  EXPECT_FALSE(Bags()->GetDataBag("pet", false)->GetValue());
  auto first = Bags()->GetDataBag("pet", true), second = Bags()->GetDataBag("pet", true);
  rt::Ref<DataBagData> bag = first->GetValue();
  EXPECT_EQ(bag, second->GetValue());
  EXPECT_EQ(bag->GetId(), "pet");
  auto conf = rt::New<SaveToDataBagConf>();
  bag->InitEntityData(conf, rt::New<EntityData>(7, "bear", std::nullopt));
  EXPECT_THROW(bag->InitEntityData(conf, rt::New<EntityData>()), rt::InvalidOperationException);
  EXPECT_EQ(OrEmpty(bag->GetShareCode()).size(), 8u);
  bag->GetRootEntityData()->SetCurrentState("Fed");
  const RecordText code = bag->GetShareCode();
  for (auto& reference : {first, second, second}) reference->Dispose();

  // Let go after ten seconds, and loaded anew; a reference in time keeps it.
  loop.Pass(8);
  first = Bags()->GetDataBag("pet", false);
  EXPECT_EQ(first->GetValue(), bag);
  first->Dispose();
  loop.Pass(16);
  first = Bags()->GetDataBag("pet", false);
  EXPECT_NE(first->GetValue(), bag);
  EXPECT_EQ(first->GetValue()->GetRootEntityData()->GetCurrentState(), "Fed");
  first->Dispose();
  Restart();
  first = Bags()->GetDataBag("pet", false);
  ASSERT_TRUE(first->GetValue());
  EXPECT_EQ(first->GetValue()->GetShareCode(), code);
  EXPECT_EQ(first->GetValue()->GetRootEntityData()->GetInstanceId(), 7u);
  first->Dispose();
}

TEST_F(DataBagsTest, LoadsAtOnceMakeOneBag) {
  auto source = rt::New<rt::CancelSource>();
  auto cancelled = Bags()->GetDataBagAsync("pet", source->GetToken(), true);
  auto patient = Bags()->GetDataBagAsync("pet", {}, true);
  source->Cancel();
  auto hasty = Bags()->GetDataBag("pet", true);
  EXPECT_THROW(loop.Run(cancelled), rt::OperationCanceledException);
  auto late = loop.Run(patient);
  EXPECT_TRUE(hasty->GetValue());
  EXPECT_EQ(late->GetValue(), hasty->GetValue());
  late->Dispose();
  hasty->Dispose();
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
