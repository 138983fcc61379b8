#include "app-3d/hotfix-core/localization/LocalizationText.h"

#include "app-3d/hotfix-core/localization/LocalizationManager.h"
#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

namespace App::Main {

RT_CLASS(LocalizationText, RT_BASES(rt::Behaviour), RT_FIELD(_key).As("key").Hidden().With(rt::Serialized));

void LocalizationText::OnStarted() { _text->SetText(LocalizationManager::GetText(_key)); }

}  // namespace App::Main
