-- Short names for what almost every game does.
local follow = Kestrum.Modules.Addressable.LoadType.Follow

-- Each takes the address of a sound. Without a volume or pitch they are those that are set for all.
Sounds = {}
function Sounds.play(address, volume, pitch)
  return Kestrum.Modules.Audio.AudioManager.Instance:PlaySoundByNum(address, 1, volume or -1, pitch or -1, 0, 0, follow)
end
function Sounds.music(address)
  return Kestrum.Modules.Audio.AudioManager.Instance:PlayMusicByNum(address, follow)
end

-- Calls the function at each touch of the object, which needs a 2D collider, and the camera a Physics2DRaycaster.
function OnTouch(object, call)
  local swallow = 4
  Kestrum.Modules.Touch.TouchManager.BindTouch(object, false):SetBeganCallback(function()
    call()
    return swallow
  end)
end
