// Main script of the page of an HTML note. The page builder hides the body until it has run.
document.getElementById("note-loading")?.remove();
