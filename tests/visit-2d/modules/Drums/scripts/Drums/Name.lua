return 'Drums'
