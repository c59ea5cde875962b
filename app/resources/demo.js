// The patch that ships with the program, evaluated at every start. This version needs none.
