#pragma once
#include "engine/render/ParticleSystem.h"
#include "engine/scene/Behaviour.h"

namespace Corvane::Animation {

// Runs a clock in one number of the custom data of each particle that the engine's particle system on its object has in
// the air, so that a shader can animate every particle by itself. It stands still in a pause.
class ParticleSystemAnimationPlayer : public rt::Behaviour {
  RT_OBJECT(ParticleSystemAnimationPlayer)
  float GetSpeed() const { return m_Speed; }
  void SetSpeed(float speed) { m_Speed = speed; }
  rt::ParticleCustomData GetStream() const { return m_Stream; }
  void SetStream(rt::ParticleCustomData stream) { m_Stream = stream; }
  // The channels 0 to 3 are x, y, z and w.
  int GetChannel() const { return m_Channel; }
  void SetChannel(int channel) { m_Channel = std::clamp(channel, 0, 3); }

 protected:
  void OnEnabled() override { m_ParticleSystem = GetComponent<rt::ParticleSystem>(); }
  void OnFrame() override;

 private:
  rt::Ref<rt::ParticleSystem> m_ParticleSystem;
  float m_Speed = 1;
  rt::ParticleCustomData m_Stream = rt::ParticleCustomData::Custom1;
  int m_Channel = 0;
};

}  // namespace Corvane::Animation
