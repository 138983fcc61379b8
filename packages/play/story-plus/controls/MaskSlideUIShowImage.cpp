/*
 * Switches a marker between its lit, locked and tapped looks, and plays its tap sound afresh at
 * the end of the frame.
 */
#include "play/story-plus/controls/MaskSlideUIShowImage.h"

#include "engine/core/Describe.h"
#include "play/story-plus/routines/Delays.h"

namespace Kestrum::Nimbo::StoryPlus {

void MaskSlideUIShowImage::OnclickSound() {
  if (!audioSource || !audioSource->GetClip()) return;
  audioSource->Stop();
  ScriptComponentExtension::InvokeWaitForEndOfFrame(this, [this] { audioSource->Play(); });
}

// The other sets go off before the wanted one goes on, so an object listed in two sets ends up
// shown.
void MaskSlideUIShowImage::ShowOnly(const Objects& shown) {
  for (const Objects* objects : {&Ongoing, &ShowObj, &HideObj}) {
    if (objects == &shown) continue;
    for (const auto& object : *objects) object->SetActive(false);
  }
  for (const auto& object : shown) object->SetActive(true);
}

RT_CLASS(MaskSlideUIShowImage, RT_BASES(rt::Behaviour), RT_FIELD(ListenseOnClick), RT_FIELD(audioSource),
         RT_FIELD(ShowObj), RT_FIELD(HideObj), RT_FIELD(Ongoing));

}  // namespace Kestrum::Nimbo::StoryPlus
