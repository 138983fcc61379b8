/*
 * Switches lit materials to alpha blending and logs animation events named "Play" for the animator
 * states that carry the behaviour. Both state callbacks share one helper and differ in the time
 * and the text they pass.
 */
#include "scene-tools/effects/EffectExtras.h"

#include "engine/animation/Animator.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace App::Main {

RT_CLASS(EffectBehaviour, RT_BASES(rt::StateMachineBehaviour), RT_FIELD(particle), RT_FIELD(radius), RT_FIELD(power),
         RT_FIELD(clone).Hidden());
RT_CLASS(App::Main::LOD::LODCreator, RT_BASES(rt::Behaviour));

namespace {

void ReportPlayEvents(const rt::Animator& animator, const rt::AnimatorStateInfo& state, float time,
                      const char* format) {
  for (const rt::AnimatorClipInfo& playing : animator.GetCurrentClips(state.layer)) {
    // The loop runs over a copy, so it holds even if the clip's events change while a line is
    // being logged.
    for (const rt::AnimationEvent& event : std::vector(playing.clip->events)) {
      if (event.functionName != "Play" || !rt::Approximately(event.time, time)) continue;
      const rt::Box arguments[] = {playing.clip->GetName(), state.normalizedTime};
      rt::LogFormat(rt::LogType::Log, nullptr, format, arguments);
    }
  }
}

}  // namespace

void MaterialExtension::SetStandardMaterialToTransparentMode(rt::Material& self) {
  self.SetFloat("_Mode", 3);
  self.SetInt("_SrcBlend", 5);
  self.SetInt("_DstBlend", 10);
  // Without depth writes, the surface does not hide what is drawn behind it later.
  self.SetInt("_ZWrite", 0);
  // The three keywords are alternatives, so the other two are switched off.
  self.keywords.Disable("_ALPHATEST_ON");
  self.keywords.Enable("_ALPHABLEND_ON");
  self.keywords.Disable("_ALPHAPREMULTIPLY_ON");
  self.SetRenderQueue(3000);
  // These shaders have their blending built in; the transparent twin has the same properties.
  for (auto [opaque, transparent] :
       {std::pair{"Lit/Simple", "Lit/Transparent"}, {"Corvane/Lit", "Corvane/Lit Transparent"}}) {
    // The return after the first match keeps the new shader from being compared with the next
    // pair. A material with another shader keeps it and has only the settings above.
    if (self.GetShader() == rt::Shader::Find(opaque)) return self.SetShader(rt::Shader::Find(transparent));
  }
}

void EffectBehaviour::OnStateEnter(rt::Animator& animator, const rt::AnimatorStateInfo& state) {
  ReportPlayEvents(animator, state, state.normalizedTime, "OnStateEnter: {0} {1}");
}

void EffectBehaviour::OnStateUpdate(rt::Animator& animator, const rt::AnimatorStateInfo& state) {
  // Turns the share of the state into seconds: 0.5 of a state of length 2 matches an event at 1.
  ReportPlayEvents(animator, state, state.normalizedTime * state.length, "OnStateUpdate: {0} {1}");
}

}  // namespace App::Main
