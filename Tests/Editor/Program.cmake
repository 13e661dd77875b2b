add_dependencies(EditorTests PlugIns)
