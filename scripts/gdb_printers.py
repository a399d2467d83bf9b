"""Shows the engine's values in gdb as what they mean: gdb -x scripts/gdb_printers.py PROGRAM"""

import re

import gdb

ENTITY_INDEX_BITS = 22
ENTITY_INVALID = 0xFFFFFFFF


def vector_elements(value):
    holder = value["m_holder"]
    for index in range(int(holder["m_size"])):
        yield (holder["m_start"] + index).dereference()


def flat_map_elements(value):
    return flat_set_elements(value["m_flat_tree"])


def flat_set_elements(value):
    return vector_elements(value["m_data"]["m_seq"])


def tree_elements(value):
    """In order. A node's links stand before its value; the lowest bit of the way up is its colour."""
    element = next(base for base in value.type.fields() if base.is_base_class).type.template_argument(0)
    root = value["m_icont"]["holder"]["root"]
    waiting, node = [], int(root["parent_"]) & ~1
    while waiting or node:
        while node:
            waiting.append(node)
            node = int(gdb.Value(node).cast(root["left_"].type)["left_"])
        node = waiting.pop()
        links = gdb.Value(node).cast(root["left_"].type)
        yield (links + 1).cast(element.pointer()).dereference()
        node = int(links["right_"])


def hash_elements(value):
    """The nodes hang on one chain, which begins behind the last bucket."""
    table = value["table_"]
    if not table["buckets_"]:
        return
    node_type = table["allocators_"].type.strip_typedefs().template_argument(1).template_argument(0)
    link = table["buckets_"][table["bucket_count_"]]["next_"]
    while link:
        node = link.cast(node_type.pointer())
        yield node["value_base_"].address.cast(node_type.template_argument(0).pointer()).dereference()
        link = node["next_"]


class Container:
    """Its elements; those of a map as keys with their values."""

    def __init__(self, value, elements, size, is_map):
        self.value, self.elements, self.size, self.is_map = value, elements, size, is_map

    def to_string(self):
        # Not counted: a variable before its construction may claim any number.
        size = self.value
        for field in self.size.split("."):
            size = size[field]
        return "%d elements" % int(size)

    def children(self):
        for index, element in enumerate(self.elements(self.value)):
            if self.is_map:
                yield "key %d" % index, element["first"]
                yield "value %d" % index, element["second"]
            else:
                yield "[%d]" % index, element

    def display_hint(self):
        return "map" if self.is_map else "array"


class Text:
    """What a function makes of a value."""

    def __init__(self, value, text):
        self.value, self.text = value, text

    def to_string(self):
        return self.text(self.value)


def string(value):
    text = value["m_text"]
    return text["_M_dataplus"]["_M_p"].lazy_string("utf-8", int(text["_M_string_length"]))


def identifier(value):
    return '"%s"' % value["m_text"].string("utf-8", "replace") if value["m_text"] else name_hash(value)


def name_hash(value):
    return "hash %#010x" % int(value["m_hash"])


def entity(value):
    number = int(value["m_id"])
    if number == ENTITY_INVALID:
        return "no entity"
    return "entity %d, generation %d" % (number & (1 << ENTITY_INDEX_BITS) - 1, number >> ENTITY_INDEX_BITS)


CONTAINERS = [
    (r"Vorl::(Vector|SmallVector|CheckedArray)|boost::container::(small_)?vector", vector_elements,
        "m_holder.m_size", False),
    (r"boost::container::flat_map", flat_map_elements, "m_flat_tree.m_data.m_seq.m_holder.m_size", True),
    (r"boost::container::flat_set", flat_set_elements, "m_data.m_seq.m_holder.m_size", False),
    (r"boost::container::map", tree_elements, "m_icont.size_", True),
    (r"boost::unordered::unordered_map", hash_elements, "table_.size_", True),
    (r"boost::unordered::unordered_set", hash_elements, "table_.size_", False),
]
TEXTS = {"Vorl::UtfString": string, "Vorl::IdString": identifier, "Vorl::StringHash": name_hash,
    "Vorl::Entity": entity}


def find_printer(value):
    name = value.type.strip_typedefs().unqualified().name or ""
    if name in TEXTS:
        return Text(value, TEXTS[name])
    for pattern, *container in CONTAINERS:
        if re.match("(%s)<" % pattern, name):
            return Container(value, *container)
    return None


gdb.pretty_printers.append(find_printer)
