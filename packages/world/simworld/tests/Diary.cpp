#include "world/simworld/tests/Diary.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::SimWorld::Test {

RT_CLASS(Page, RT_BASES(ObservableRecord), STOWBIN_RECORD, STOWBIN_FIELD(0, _text));
RT_CLASS(Diary, RT_BASES(Page, Keelmoor::DefaultImpl::SerializeRoot), STOWBIN_RECORD);

rt::Ref<Page> Page::NoteAt(int key) {
  rt::Ref<Page> note;
  if (!GetNotes()->TryGetValue(key, note)) GetNotes()->Set(key, note = rt::New<Page>());
  return note;
}

std::string ToText(const rt::Ref<Page>& page) {
  std::string text = page->GetText(), notes;
  const auto& items = page->GetNotes()->RetrieveSource()->items;
  for (const auto& [key, note] : std::map(items.begin(), items.end()))
    notes += (notes.empty() ? "" : " ") + std::to_string(key) + ":" + ToText(note);
  return notes.empty() ? text : text + "(" + notes + ")";
}

}  // namespace Kestrum::Nimbo::SimWorld::Test
