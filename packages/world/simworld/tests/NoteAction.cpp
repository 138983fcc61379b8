#include "world/simworld/tests/NoteAction.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::Test::NoteActionConf, RT_BASES(Kestrum::Nimbo::SimWorld::IEntityActionConf),
         RT_FIELD(note));

namespace Kestrum::Nimbo::SimWorld::Test {

std::string Notes(const std::string& field, const std::vector<std::string>& notes, int indent) {
  const std::string space(indent, ' ');
  std::string text = space + field + ":\n";
  for (const std::string& note : notes)
    text += space + "  - !Kestrum.Nimbo.SimWorld.Test.NoteActionConf\n" + space + "    note: " + note + "\n";
  return text;
}

}  // namespace Kestrum::Nimbo::SimWorld::Test
