-- A card on the table. Its scene gives it `face`, the card itself, and `picture`, the animal on it.
local Card = Class()

-- How high each animal sings, in half tones.
local voices = {bear = -5, panda = -3, pig = 0, frog = 2, fox = 4, cat = 7, bunny = 9, chick = 12}

local function load(picture)
  return Kestrum.Modules.Addressable.AddressablesManager.LoadAsset('pictures/' .. picture .. '.png', rt.Sprite)
end

function Card.awake(card)
  card.isOpen = false
  OnTouch(card.sceneObject, function() if card.onTouch then card.onTouch(card) end end)
end

function Card:show(animal)
  self.animal = animal
  self.picture.sprite = load(animal)
end

-- Turns it over, and calls `done` then.
function Card:turn(isOpen, done)
  self.isOpen = isOpen
  Sounds.play('sounds/flip.wav')
  rt.Tweens.Scale(self.transform, rt.Vector3(0, 1.08, 1), 0.12):SetEase(rt.Ease.InSine):OnComplete(function()
    self.face.sprite = load(isOpen and 'front' or 'back')
    self.picture.sceneObject:SetActive(isOpen)
    if isOpen then Sounds.play('sounds/hello.wav', nil, 2 ^ (voices[self.animal] / 12)) end
    local opening = rt.Tweens.Scale(self.transform, rt.Vector3(1, 1, 1), 0.2):SetEase(rt.Ease.OutBack)
    if done then opening:OnComplete(done) end
  end)
end

function Card:jump()
  rt.Tweens.Jump(self.transform, self.transform.position, 0.35, 1, 0.4)
end

return Card
