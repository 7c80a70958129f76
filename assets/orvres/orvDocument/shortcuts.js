// Keyboard shortcuts of the page of an HTML note. A page that is only read has none.
