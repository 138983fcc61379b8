-- The table: the cards lie face down, and two that show the same animal stay open. The fewest turns are kept.
-- Its scene gives it `card` and `star` to copy, the buttons `again`, `gift` and `home`, and `turnsText` and `bestText`.
local Table = Class()

local animals = {'bear', 'bunny', 'cat', 'chick', 'fox', 'frog', 'panda', 'pig'}
local columns, rows = 6, 2
local saves = Kestrum.Prefs.Preferences.GetPreferences('pairs')

local function shuffle(list)
  for i = #list, 2, -1 do
    local other = rt.Random.Range(1, i + 1)
    list[i], list[other] = list[other], list[i]
  end
  return list
end

local function pop(object)
  object:SetActive(true)
  object.transform.localScale = rt.Vector3(0, 0, 1)
  rt.Tweens.Scale(object.transform, rt.Vector3(1, 1, 1), 0.35):SetEase(rt.Ease.OutBack)
end

function Table.start(table)
  table.cards = {}
  OnTouch(table.again, function()
    table.again:SetActive(false)
    table.gift:SetActive(false)
    table:deal()
  end)
  -- The host may want to see the reward scene before the game ends.
  OnTouch(table.gift, function()
    table.gift:SetActive(false)
    Kestrum.App.SubManager.Instance:gameComplete()
  end)
  OnTouch(table.home, function() Kestrum.App.SubManager.Instance:gameExit() end)
end

function Table:deal()
  for _, card in ipairs(self.cards) do rt.EngineObject.Destroy(card.sceneObject) end
  self.cards = {}
  self.first = nil     -- the open card that waits for its pair
  self.isBusy = false -- two cards are being compared, and touches do not count
  self.turns, self.left = 0, columns * rows // 2
  self:showNumbers()

  local pile = {}
  shuffle(animals)
  for i = 1, self.left do
    pile[2 * i - 1], pile[2 * i] = animals[i], animals[i]
  end
  Sounds.play('sounds/deal.wav')
  for i, animal in ipairs(shuffle(pile)) do
    local column, row = (i - 1) % columns, (i - 1) // columns
    self:lay(animal, rt.Vector3((column - (columns - 1) / 2) * 1.66, 0.72 - row * 2.06, 0), i * 0.06)
  end
end

function Table:lay(animal, place, delay)
  local object = rt.SceneObject.Copy(self.card)
  object:SetActive(true)
  object.transform.position = rt.Vector3(0, -5, 0)
  local card = object:GetLuaTable(nil)
  card:show(animal)
  rt.Tweens.Move(object.transform, place, 0.4):SetDelay(delay):SetEase(rt.Ease.OutBack):OnComplete(function()
    card.onTouch = function() self:choose(card) end
  end)
  self.cards[#self.cards + 1] = card
end

function Table:showNumbers()
  local best = saves:GetInt('best', 0)
  self.turnsText.text = tostring(self.turns)
  self.bestText.text = best > 0 and tostring(best) or '–'
end

function Table:choose(card)
  if self.isBusy or card.isOpen then return end
  local first = self.first
  if not first then
    self.first = card
    return card:turn(true)
  end
  self.first = nil
  self.isBusy = true
  self.turns = self.turns + 1
  self:showNumbers()
  card:turn(true, function() self:compare(first, card) end)
end

function Table:compare(one, other)
  if one.animal ~= other.animal then
    Sounds.play('sounds/other.wav')
    rt.Tweens.DelayedCall(0.8, function()
      one:turn(false)
      other:turn(false, function() self.isBusy = false end)
    end)
    return
  end
  self.isBusy = false
  Sounds.play('sounds/pair.wav')
  for _, card in ipairs({one, other}) do
    card:jump()
    self:shine(card.transform.position)
  end
  self.left = self.left - 1
  if self.left == 0 then self:win() end
end

-- Stars fly out from behind a card.
function Table:shine(place)
  for i = 1, 5 do
    local star = rt.SceneObject.Copy(self.star)
    star:SetActive(true)
    star.transform.position = place
    local angle = (i / 5 + 0.05) * 2 * math.pi
    local goal = rt.Vector3(place.x + 1.3 * math.cos(angle), place.y + 1.3 * math.sin(angle), 0)
    rt.Tweens.Move(star.transform, goal, 0.7):SetEase(rt.Ease.OutSine)
    rt.Tweens.Fade(star:GetComponent(rt.SpriteRenderer), 0, 0.7):OnComplete(function() rt.EngineObject.Destroy(star) end)
  end
end

function Table:win()
  Sounds.play('sounds/won.wav')
  for i, card in ipairs(self.cards) do
    rt.Tweens.DelayedCall(0.5 + i * 0.06, function() card:jump() end)
  end
  local best = saves:GetInt('best', 0)
  if best == 0 or self.turns < best then
    saves:SetInt('best', self.turns)
    saves:Save()
    self:showNumbers()
    pop(self.bestText.sceneObject)
  end
  rt.Tweens.DelayedCall(1.8, function()
    pop(self.again)
    pop(self.gift)
  end)
end

return Table
