note('modules')
