import java.lang.reflect.AccessibleObject;
import java.lang.reflect.Constructor;
import java.lang.reflect.Executable;
import java.lang.reflect.Field;
import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.Map;
import java.util.TreeMap;
import java.util.jar.JarEntry;
import java.util.jar.JarFile;
import java.util.stream.Collectors;
import java.util.stream.Stream;

/**
 * Writes the names and signatures of the members of all classes in a jar into a C++ header. A name that several
 * members share stands for the private one, if only one is: that is what native code calls.
 */
final class HeaderWriter {
  private record Member(String name, String signature, int modifiers) {
    static Member of(AccessibleObject object) {
      if (object instanceof Field field) {
        return new Member(field.getName(), field.getType().descriptorString(), field.getModifiers());
      }
      Executable executable = (Executable) object;
      String arguments =
          Arrays.stream(executable.getParameterTypes()).map(Class::descriptorString).collect(Collectors.joining());
      Class<?> result = object instanceof Method method ? method.getReturnType() : void.class;
      String name = object instanceof Constructor ? "<init>" : executable.getName();
      return new Member(name, "(" + arguments + ")" + result.descriptorString(), executable.getModifiers());
    }

    boolean isNative() {
      return Modifier.isNative(modifiers);
    }

    String cppName() {
      return name.equals("<init>") ? "constructor" : name;
    }

    String definition() {
      return String.format(
          "  static constexpr Member %s{\"%s\", \"%s\", %b};\n", cppName(), name, signature, Modifier.isStatic(modifiers));
    }
  }

  public static void main(String[] arguments) throws Exception {
    List<String> names;
    try (JarFile jar = new JarFile(arguments[0])) {
      names = jar.stream().map(JarEntry::getName).filter(name -> name.endsWith(".class")).sorted()
          .map(name -> name.substring(0, name.length() - ".class".length())).toList();
    }
    StringBuilder structs = new StringBuilder();
    List<String> withNatives = new ArrayList<>();
    for (String name : names) {
      Class<?> type = Class.forName(name.replace('/', '.'), false, HeaderWriter.class.getClassLoader());
      if (type.isInterface() || type.isRecord()) continue;
      List<Member> members = membersOf(type);
      String cppName = name.substring(name.lastIndexOf('/') + 1).replace('$', '_');
      if (members.stream().anyMatch(Member::isNative)) withNatives.add(cppName);
      structs.append("\nstruct ").append(cppName).append(" {\n");
      structs.append("  static constexpr const char* kClass = \"").append(name).append("\";\n");
      members.forEach(member -> structs.append(member.definition()));
      structs.append(list("kNativeMembers", members.stream().filter(Member::isNative)));
      structs.append(list("kCalledMembers", members.stream().filter(member -> !member.isNative())));
      structs.append("  static CJNIClassRegistration registration;\n};\n");
    }
    String text =
        "// Made by the build from the Java classes.\n#pragma once\n\n#include \"base/java/class_registration.h\"\n\n"
            + "namespace java {\n" + structs + "\nusing ClassesWithNatives = ClassList<"
            + String.join(", ", withNatives) + ">;\n\n}  // namespace java\n";
    Path header = Path.of(arguments[1]);
    if (!Files.exists(header) || !Files.readString(header).equals(text)) Files.writeString(header, text);
  }

  private static String list(String name, Stream<Member> members) {
    List<String> names = members.map(Member::cppName).toList();
    return String.format(
        "  static constexpr std::array<Member, %d> %s{%s};\n", names.size(), name, String.join(", ", names));
  }

  private static List<Member> membersOf(Class<?> type) {
    Map<String, List<Member>> byName = new TreeMap<>();
    Stream.of(type.getDeclaredFields(), type.getDeclaredConstructors(), type.getDeclaredMethods())
        .flatMap(Arrays::stream)
        .map(Member::of)
        .filter(member -> !member.name.contains("$"))
        .forEach(member -> byName.computeIfAbsent(member.name, name -> new ArrayList<>()).add(member));
    return byName.values().stream().flatMap(sharing -> choose(sharing).stream()).toList();
  }

  private static List<Member> choose(List<Member> sharing) {
    List<Member> hidden = sharing.stream().filter(member -> Modifier.isPrivate(member.modifiers)).toList();
    List<Member> found = hidden.isEmpty() ? sharing : hidden;
    return found.size() == 1 ? found : List.of();
  }
}
