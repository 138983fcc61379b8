/*
 * Looks up the translation of a serialized key and writes it into the text component when the
 * behaviour starts, once only.
 */
#include "app-3d/localization/LocalizationText.h"

#include "app-3d/localization/LocalizationManager.h"
#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

RT_CLASS(App::Main::LocalizationText, RT_BASES(rt::Behaviour), RT_FIELD(_key).As("key").Hidden().With(rt::Serialized));

namespace App::Main {

void LocalizationText::OnStarted() { _text->SetText(LocalizationManager::GetText(_key)); }

}  // namespace App::Main
