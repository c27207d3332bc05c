missing.Extension
trouble.Trouble
trouble.Visitor
