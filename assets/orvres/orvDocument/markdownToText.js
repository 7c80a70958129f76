// Turns the page of a Markdown note back into its text. A page that is only read needs nothing of it.
