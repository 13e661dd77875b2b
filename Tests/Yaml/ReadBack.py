"""Reads YAML texts with another reader and compares what it finds with what was written.

Each line of the file that is passed is a JSON pair: the YAML text, and the value with its types.
"""
import datetime
import json
import sys

import yaml


def typed(loader, node):
    # The nodes, not the dictionary, in which True and 1 are one key.
    if isinstance(node, yaml.MappingNode):
        return ["mapping"] + [[typed(loader, key), typed(loader, item)] for key, item in node.value]
    if isinstance(node, yaml.SequenceNode):
        return ["sequence"] + [typed(loader, item) for item in node.value]
    value = loader.construct_object(node)
    if isinstance(value, datetime.datetime):
        return ["timestamp", str(round(value.timestamp() * 1000))]
    return [type(value).__name__, value if isinstance(value, float) else str(value)]


failures = 0
for line in open(sys.argv[1], encoding="utf-8", newline="\n"):
    text, expected = json.loads(line)
    try:
        loader = yaml.SafeLoader(text)
        found = typed(loader, loader.get_single_node())
    except Exception as error:  # whatever the reader raises
        found = str(error)
    if found != expected:
        failures += 1
        print(f"{text!r}\n  was written for {expected}\n  but is read as  {found}")
sys.exit(failures > 0)
