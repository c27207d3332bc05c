// The commands of catalog-driver. Each answers whether it has succeeded, and otherwise leaves its error pending or
// has printed it.
#pragma once

#include <span>
#include <string>

namespace driver {

using Arguments = std::span<const std::string>;

/// With "--set NAME" before the paths, by the asset handling set of that name.
bool add(const std::string& catalog, Arguments paths);
bool list(const std::string& catalog, Arguments words);
/// Lists the records, with those of further catalogs, in the order of the field with that name.
bool sort(const std::string& catalog, Arguments fieldAndCatalogs);
/// Prints "ready", then a line for each change that comes from elsewhere, until standard input ends: "A" or "U", a tab
/// and the record's name; "D", a tab and its ID; "C", a tab and the name of a new category.
bool watch(const std::string& catalog, Arguments none);
bool thumbnail(const std::string& catalog, Arguments nameAndFile);
/// Prints each value of the record of that name: the field's name, a tab and the value, with line breaks as "\\n". Of
/// pictures and other binary values it gives the size.
bool fields(const std::string& catalog, Arguments name);
/// Converts the pictures of the records of those names, or of all, into an existing folder, as the pixel converter's
/// parameters say. Prints the path of each new file.
bool convert(const std::string& catalog, Arguments folderParametersAndNames);
bool exportRecords(const std::string& catalog, Arguments file);
bool importRecords(const std::string& catalog, Arguments file);
/// Copies the files of all records into the folder, as Copy Assets To does.
bool copy(const std::string& catalog, Arguments folder);
/// Moves them there, as Move Assets To does.
bool move(const std::string& catalog, Arguments folder);
/// Updates the references of records whose files are missing, as somebody does who shows where one of them is now.
bool locate(const std::string& catalog, Arguments formerAndPresentFile);
/// Deletes the records of those names, and their files.
bool deleteWithAssets(const std::string& catalog, Arguments names);
/// Catalogs files, which go to the folder first: the originals are deleted.
bool collect(const std::string& catalog, Arguments folderAndPaths);
/// Prints the path of each record's file or, when that has gone, "gone", a tab and the record's name. The texts of the
/// wanted fields follow, each after a tab.
bool files(const std::string& catalog, Arguments fields);
/// Packs the files of all records into a ZIP archive there, as Convert Assets does.
bool pack(const std::string& catalog, Arguments folderAndParameters);
/// Builds a slide deck out of them there, in the same way.
bool deck(const std::string& catalog, Arguments folderAndParameters);
/// Appends the suffix to every record name that lacks it, and prints each name once it is saved.
bool rename(const std::string& catalog, Arguments suffix);
/// Gives the records of that name, or of the file with that path, the value, as the information pane does; an empty one
/// clears the field. Takes "--set NAME" as `add` does.
bool enter(const std::string& catalog, Arguments recordFieldAndValue);
/// Prints a line when the work begins.
bool compact(const std::string& catalog, Arguments none);
/// As compact does.
bool backUp(const std::string& catalog, Arguments file);
/// As "Save a Copy" does.
bool duplicate(const std::string& catalog, Arguments file);
/// Deletes the records, but not their files, and has the catalog keep what it needs to recover them.
bool forget(const std::string& catalog, Arguments names);
/// Brings all deleted records back.
bool recover(const std::string& catalog, Arguments none);
/// Whether the catalog is known to be damaged or not.
bool repair(const std::string& catalog, Arguments none);
bool check(const std::string& catalog, Arguments none);
/// Makes a new catalog out of one of an older generation. Says so when parts of that could not be read.
bool upgrade(const std::string& oldCatalog, Arguments newCatalog);

/// Prints a line on standard error. Always false.
bool complain(const std::string& text);

}  // namespace driver
