return 'Dice'
