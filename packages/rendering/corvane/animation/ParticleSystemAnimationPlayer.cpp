#include "rendering/corvane/animation/ParticleSystemAnimationPlayer.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Animation {

RT_CLASS(ParticleSystemAnimationPlayer, RT_BASES(rt::Behaviour), RT_FIELD(m_Speed), RT_FIELD(m_Stream),
         RT_FIELD(m_Channel));

void ParticleSystemAnimationPlayer::OnFrame() {
  constexpr float rt::Vector4::*kChannels[] = {&rt::Vector4::x, &rt::Vector4::y, &rt::Vector4::z, &rt::Vector4::w};
  if (m_Speed == 0 || !m_ParticleSystem || m_ParticleSystem->IsPaused()) return;
  const auto channel = kChannels[std::clamp(m_Channel, 0, 3)];
  auto data = Core::List::Get<rt::Vector4>();
  m_ParticleSystem->GetCustomData(data, m_Stream);
  for (rt::Vector4& entry : data) entry.*channel += rt::Time::GetDeltaTime() * m_Speed;
  m_ParticleSystem->SetCustomData(data, m_Stream);
  Core::List::Release(std::move(data));
}

}  // namespace Corvane::Animation
