game = {}
function game.enter()
  local sub = Kestrum.App.SubManager.Instance
  sub:setStartGameCallback(function() note('began') end)
  sub:setExitGameCallback(function() note('left') end)
  sub:noticeStartGame()
end
