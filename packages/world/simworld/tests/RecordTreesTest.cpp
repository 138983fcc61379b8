// A game's own records save themselves, wherever they are put: whatever is done to a tree of them, the next start
// brings it back.
#include <random>

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/entity/data/ObservableRecord.h"
#include "world/simworld/serializing/SimWorldKeelmoor.h"
#include "world/simworld/tests/LivingWorld.h"

namespace Kestrum::Nimbo::SimWorld::Test {
namespace {

using rt::New;
using rt::Ref;

// A box with a lid, a lock and content, all of which are boxes again.
class Box : public ObservableRecord {
 public:
  using Pile = Keelmoor::ObservableListSavable<Ref<Box>>;
  using Shelf = Keelmoor::ObservableDictionarySavable<std::string, Ref<Box>>;
  int32_t GetNumber() const { return _number; }
  void SetNumber(int32_t number) { SetValue(_number, number, "Number"); }
  Ref<Box> GetLid() { return GetRecord(_lid, "Lid"); }
  void SetLid(Ref<Box> lid) { SetRecord(_lid, std::move(lid), "Lid"); }
  Ref<Box> GetLock() { return GetRecord(_lock, "Lock", Saved::Separately); }
  void SetLock(Ref<Box> lock) { SetRecord(_lock, std::move(lock), "Lock", Saved::Separately); }
  Ref<Pile> GetPile() { return GetCollection(_pile); }
  Ref<Shelf> GetShelf() { return GetCollection(_shelf); }
  // Makes each collection only where none is there yet, so a second call leaves the content alone.
  // Both are made together, which is why SpotsIn and ToText look at the pile alone before they use
  // the shelf.
  void Open() {
    if (!_pile.source) SetCollection(_pile, New<Keelmoor::List<Ref<Box>>>());
    if (!_shelf.source) SetCollection(_shelf, New<Keelmoor::Dictionary<std::string, Ref<Box>>>());
  }

 protected:
  void VisitMembers(Pass& pass) override {
    pass.Inside(_lid, "Lid");
    pass.Separate(_lock, "Lock");
    pass.Collection(_pile);
    pass.Collection(_shelf);
  }

 private:
  int32_t _number = 0;
  Ref<Box> _lid, _lock;
  SavedCollection<Pile> _pile{"Pile", true};
  SavedCollection<Shelf> _shelf{"Shelf", true};
  // The box's own record has fields for the number and the lid only. The lock, the pile and the
  // shelf are not listed here but named in VisitMembers, so a new member needs a decision in both
  // places.
  RT_TEMPLATE_OBJECT(Box, RT_BASES(ObservableRecord), STOWBIN_RECORD, STOWBIN_FIELD(0, _number), STOWBIN_FIELD(1, _lid))
};

class Cellar : public Box, public Keelmoor::DefaultImpl::SerializeRoot {
  RT_TEMPLATE_OBJECT(Cellar, RT_BASES(Box, Keelmoor::DefaultImpl::SerializeRoot), STOWBIN_RECORD)
};

// Where a box is, and how it leaves there.
struct Spot {
  Ref<Box> box;
  std::function<void()> leave;
};

std::vector<Spot> SpotsIn(const Ref<Box>& owner) {
  std::vector<Spot> spots;
  if (owner->GetLid()) spots.push_back({owner->GetLid(), [owner] { owner->SetLid(nullptr); }});
  if (owner->GetLock()) spots.push_back({owner->GetLock(), [owner] { owner->SetLock(nullptr); }});
  if (!owner->GetPile()) return spots;
  for (const Ref<Box> box : *owner->GetPile()) spots.push_back({box, [=] { owner->GetPile()->Remove(box); }});
  for (const auto& [key, box] : *owner->GetShelf())
    spots.push_back({box, [owner, key = key, box = box] { owner->GetShelf()->Remove(std::pair(key, box)); }});
  return spots;
}

// The list keeps no order.
std::string ToText(const Ref<Box>& box) {
  if (!box) return "";
  std::string text =
      std::to_string(box->GetNumber()) + "{" + ToText(box->GetLid()) + "|" + ToText(box->GetLock()) + "|";
  // A closed box and an open one without content give the same text: number 3 is 3{|||} either
  // way.
  if (!box->GetPile()) return text + "|}";  // as one that is empty
  // Sorting takes the order out of the comparison, and a multiset keeps equal texts: a pile that
  // lost one of two like boxes still differs from what it was.
  std::multiset<std::string> pile, shelf;
  for (const Ref<Box> each : *box->GetPile()) pile.insert(ToText(each));
  for (const auto& [key, each] : *box->GetShelf()) shelf.insert(key + ToText(each));
  for (const std::string& each : pile) text += each;
  text += "|";
  for (const std::string& each : shelf) text += each;
  return text + "}";
}

// The number goes to the box inside, while the outer one stays at 0: MakeFull(7) reads
// 0{||7{|||}|}.
Ref<Box> MakeFull(int number) {
  auto box = New<Box>(), inner = New<Box>();
  inner->SetNumber(number);
  box->Open();
  box->GetPile()->Add(inner);
  return box;
}

struct RecordTrees : testing::Test, LivingWorld {
  RecordTrees() { Begin(); }
  using Tree = Ref<SimWorldKeelmoor<Cellar>>;
  static Tree Open(const std::string& name = "cellar") {
    auto cellar = New<SimWorldKeelmoor<Cellar>>(name);
    cellar->Load();
    return cellar;
  }
  // Closes the cellar and opens it again. It has to be as it was.
  static void Reopen(Tree& cellar, const std::string& name = "cellar") {
    // The text is taken before Dispose gives the tree up. Nothing steps the loop in between, so
    // changes that still wait have to be written by Dispose itself. Afterwards the caller's
    // reference holds the new root, while boxes fetched earlier belong to the old tree.
    const std::string evening = ToText(cellar->GetData());
    cellar->Dispose();
    cellar = Open(name);
    EXPECT_EQ(ToText(cellar->GetData()), evening);
  }
};

TEST_F(RecordTrees, TwoBoxesChangePlacesInOneFrame) {
  Tree cellar = Open();
  cellar->GetData()->Open();
  for (const char* side : {"left", "right"}) cellar->GetData()->GetShelf()->Set(side, MakeFull(7));
  auto pileOf = [&](const char* side) { return cellar->GetData()->GetShelf()->Get(side)->GetPile(); };
  const Ref<Box> full = pileOf("left")->Get(0), empty = pileOf("right")->Get(0);
  full->Open();
  full->GetPile()->Add(New<Box>());
  loop.Step();
  cellar->GetData()->GetShelf()->Get("right")->SetNumber(1);  // its save waits meanwhile
  // One box is added before it is removed, the other removed before it is added, with no step of
  // the loop between. Left ends with the plain 7, right with the 7 that has a box in its pile, so
  // the text shows a mix-up.
  pileOf("left")->Add(empty);
  pileOf("right")->Remove(empty);
  pileOf("left")->Remove(full);
  pileOf("right")->Add(full);
  Reopen(cellar);
  cellar->Dispose();
}

TEST_F(RecordTrees, ANewLidKeepsItsContentWhenTheOldOneBecameALock) {
  Tree cellar = Open();
  cellar->GetData()->Open();
  const Ref<Box> chest = MakeFull(0);
  chest->SetLid(MakeFull(1));
  cellar->GetData()->GetPile()->Add(chest);
  loop.Step();
  chest->SetLock(chest->GetLid());
  chest->SetLid(nullptr);
  chest->SetLid(MakeFull(2));
  Reopen(cellar);
  cellar->Dispose();
}

TEST_F(RecordTrees, ComeBackAsTheyWere) {
  for (int seed = 1; seed <= 20 && !HasFailure(); ++seed) {
    std::mt19937 random(seed);
    // Uses the generator's raw numbers, which the standard fixes for each seed, so a failing seed
    // repeats the same choices. The count must not be 0.
    auto below = [&](size_t count) { return int(random() % count); };
    int number = 0;
    const std::string name = "cellar" + std::to_string(seed);
    Tree cellar = Open(name);
    for (int day = 0; day < 4 && !HasFailure(); ++day) {
      for (int deed = 0; deed < 10; ++deed) {
        std::vector<Spot> spots{{cellar->GetData(), {}}};
        // Goes by index because the vector grows while it is walked: each box adds its direct
        // content behind, until the whole tree is listed. It ends only because no box lies in
        // itself.
        for (size_t i = 0; i < spots.size(); ++i) std::ranges::copy(SpotsIn(spots[i].box), std::back_inserter(spots));
        const Ref<Box> owner = spots[below(spots.size())].box;
        owner->SetNumber(++number);
        // A new box, or one that leaves its place before or after it has come to the next one.
        Spot moved{MakeFull(++number), [] {}};
        // Counts from 1 to leave out the root, whose leave is empty and would throw when called.
        // With four spots, below(3) gives 0 to 2, hence spots 1 to 3.
        if (below(2) && spots.size() > 1) moved = spots[1 + below(spots.size() - 1)];
        bool isInItself = false;
        // Climbs from the owner to the root. Meeting the moved box on the way means that the owner
        // is that box or lies in it, and the move would close a ring.
        for (Ref<Keelmoor::ISavable> at = owner; at; at = at->GetKmParent())
          isInItself |= at == Ref<Keelmoor::ISavable>(moved.box);
        if (isInItself || moved.box->GetKmParent() == Ref<Keelmoor::ISavable>(owner->GetPile())) continue;
        const bool leavesFirst = below(2);
        if (leavesFirst) moved.leave();
        moved.box->Open();
        owner->Open();
        const std::string key(1, char('a' + below(3)));
        switch (below(5)) {
          case 0:
            owner->SetLid(moved.box);
            break;
          case 1:
            owner->SetLock(moved.box);
            break;
          case 2:
            owner->GetShelf()->Set(key, moved.box);
            break;
          default:
            owner->GetPile()->Add(moved.box);
        }
        // If the new place is the old one, as when a lid is set as lid again, leaving last takes
        // the box out of the tree. That is no failure: Reopen compares with whatever the tree has
        // become.
        if (!leavesFirst) moved.leave();
        if (below(4) == 0) loop.Step();
      }
      SCOPED_TRACE("seed " + std::to_string(seed) + ", day " + std::to_string(day));
      Reopen(cellar, name);
    }
    cellar->Dispose();
  }
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
