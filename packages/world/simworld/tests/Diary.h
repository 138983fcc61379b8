#pragma once
#include <gtest/gtest.h>

#include "saving/keelmoor/SerializeRoot.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/data/ObservableRecord.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"

namespace Kestrum::Nimbo::SimWorld::Test {

// A page has a text and notes below it, each a record of its own.
class Page : public ObservableRecord {
  RT_OBJECT(Page)
  using Pages = Keelmoor::ObservableDictionarySavable<int32_t, rt::Ref<Page>>;
  const std::string& GetText() const { return _text; }
  void SetText(std::string text) { SetValue(_text, std::move(text), "Text"); }
  rt::Ref<Pages> GetNotes() { return GetCollection(_notes); }
  // Returns the note, a new one where there is none.
  rt::Ref<Page> NoteAt(int key);

 protected:
  void VisitMembers(Pass& pass) override { pass.Collection(_notes); }

 private:
  std::string _text;
  SavedCollection<Pages> _notes{"Notes", true, rt::New<Pages::Source>()};
};

class Diary : public Page, public Keelmoor::DefaultImpl::SerializeRoot {
  RT_OBJECT(Diary)
};

using DiaryRoot = SimWorldKeelmoor<Diary>;

// What a diary holds, in the order of the keys: "text(1:note(...) 2:other)".
std::string ToText(const rt::Ref<Page>& page);

// A world without any scene, in folders of its own.
struct SavingWorld {
  SavingWorld() { SimWorldMan::RunSetupProcedure(rt::New<SetupOptions>(), nullptr, nullptr); }
  ~SavingWorld() { SimWorldMan::TearDown(); }
  // Ends the world and begins the next. `meanwhile` finds the files closed.
  void Restart(const std::function<void()>& meanwhile = [] {}) {
    SimWorldMan::TearDown();
    loop.Step();
    meanwhile();
    SimWorldMan::RunSetupProcedure(rt::New<SetupOptions>(), nullptr, nullptr);
  }
  rt::Ref<DiaryRoot> Load(const std::string& id = "diary") {
    auto root = rt::New<DiaryRoot>(id);
    root->Load();
    return root;
  }
  std::string PathOf(const std::string& file) const { return app / ("data/appdata/simworld/" + file); }
  // Has everything written that is under way.
  static void Drain() {
    for (int i = 0; i < 3; ++i) CentralSaveProcessor::GetInstance()->GetAsyncIO()->ForceComplete();
  }

  test::TempAppFolders app;
  rt::TestLoop loop;
};

}  // namespace Kestrum::Nimbo::SimWorld::Test
