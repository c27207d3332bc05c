import com.orvid.pictara.utils.Listeners;
import java.util.ArrayList;
import java.util.List;

/** The listeners of an object hear what happens to it, also when one of them fails. */
final class ListenersTest {
  public static void main(String[] arguments) {
    Listeners<String, Runnable> listeners = new Listeners<>();
    List<String> heard = new ArrayList<>();
    Thread.currentThread().setUncaughtExceptionHandler((thread, problem) -> heard.add(problem.getMessage()));

    Runnable failing = () -> { throw new IllegalStateException("failed"); };
    Runnable adding = () -> heard.add("told");
    listeners.add("a", failing, () -> heard.add("begin"));
    listeners.add(new String("a"), adding, () -> heard.add("begin"));
    listeners.add("b", () -> heard.add("other"));
    listeners.tell(new String("a"), Runnable::run);
    listeners.remove("a", failing, () -> heard.add("end"));
    listeners.remove("a", adding, () -> heard.add("end"));
    listeners.remove("a", adding, () -> heard.add("end"));
    listeners.tell("a", Runnable::run);
    assert heard.equals(List.of("begin", "failed", "told", "end")) : heard;
  }
}
