missing.Extension
trouble.Trouble
trouble.Visitor
trouble.Tour
trouble.Watcher
trouble.Filer
trouble.Culler
