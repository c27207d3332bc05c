sample.Journal
