-- Notes what happens, for the tests to read.
seen = {}
function note(...) seen[#seen + 1] = table.concat({...}, ' ') end
note('framework')
