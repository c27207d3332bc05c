package com.orvid.pictara.utils;

import com.orvid.pictara.PictaraException;
import java.util.List;
import java.util.Objects;
import java.util.concurrent.CopyOnWriteArrayList;
import java.util.function.Consumer;
import java.util.function.Function;

/**
 * The listeners of all objects of one class. An event can come with another Java object for the same thing, so they are
 * found by {@code equals}. A listener that throws does not keep the others from being told.
 */
public final class Listeners<S, L> {
  private record Entry<S, L>(S source, L listener) {
    boolean isFor(S other) {
      try {
        return source.equals(other);
      } catch (PictaraException gone) {
        return false;
      }
    }
  }

  private final List<Entry<S, L>> entries = new CopyOnWriteArrayList<>();

  public void add(S source, L listener) {
    add(source, listener, () -> {});
  }

  /** Runs {@code begin} before the first listener of the source. When that throws, nothing is added. */
  public synchronized void add(S source, L listener, Runnable begin) {
    Objects.requireNonNull(listener);
    if (!has(source)) begin.run();
    entries.add(new Entry<>(source, listener));
  }

  public void remove(S source, L listener) {
    remove(source, listener, () -> {});
  }

  /** Runs {@code end} after the last listener of the source, which may have closed by itself. */
  public synchronized void remove(S source, L listener, Runnable end) {
    boolean removed = entries.removeIf(entry -> entry.listener == listener && entry.isFor(source));
    if (!removed || has(source)) return;
    try {
      end.run();
    } catch (PictaraException closed) {
      // It tells nobody anything any more.
    }
  }

  public void tell(S source, Consumer<L> event) {
    ask(
        source,
        listener -> {
          event.accept(listener);
          return null;
        });
  }

  /** The first answer that is not null; null without one. */
  public <R> R ask(S source, Function<L, R> question) {
    for (Entry<S, L> entry : entries) {
      if (!entry.isFor(source)) continue;
      try {
        R answer = question.apply(entry.listener);
        if (answer != null) return answer;
      } catch (Exception | LinkageError | AssertionError problem) {
        Thread thread = Thread.currentThread();
        thread.getUncaughtExceptionHandler().uncaughtException(thread, problem);
      }
    }
    return null;
  }

  private boolean has(S source) {
    return entries.stream().anyMatch(entry -> entry.isFor(source));
  }
}
