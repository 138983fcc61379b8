-- The first script of every 2D game.

-- Makes a class, for components (LuaBehaviour) and for a game's own objects:
--
--   local Card = Class()
--   function Card.start(card) card:rise() end
--   local other = Card:newWith({height = 2})
function Class()
  local class = {}
  function class:newWith(object) return setmetatable(object, {__index = self}) end
  return class
end
