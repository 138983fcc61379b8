return 'Cards'
