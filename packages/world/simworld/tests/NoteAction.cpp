#include "world/simworld/tests/NoteAction.h"

namespace Kestrum::Nimbo::SimWorld::Test {

RT_CLASS(NoteActionConf, RT_BASES(IEntityActionConf), RT_FIELD(note));

std::string Notes(const std::string& field, const std::vector<std::string>& notes, int indent) {
  const std::string space(indent, ' ');
  std::string text = space + field + ":\n";
  for (const std::string& note : notes)
    text += space + "  - !Kestrum.Nimbo.SimWorld.Test.NoteActionConf\n" + space + "    note: " + note + "\n";
  return text;
}

}  // namespace Kestrum::Nimbo::SimWorld::Test
