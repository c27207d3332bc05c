import com.orvid.pictara.PictaraException;

final class Check {
  private Check() {}

  /** The call must fail with that error; 0 for one without a number. */
  static void fails(int code, Runnable call) {
    try {
      call.run();
    } catch (PictaraException failure) {
      assert failure.getCode() == code : failure.getCode() + ": " + failure.getMessage();
      return;
    }
    assert false : "The call has succeeded";
  }

  /** Several threads do it at once. */
  static void inThreads(Runnable work) throws InterruptedException {
    Thread[] threads = new Thread[4];
    for (int i = 0; i < threads.length; ++i) {
      threads[i] = new Thread(work);
      threads[i].start();
    }
    for (Thread thread : threads) thread.join();
  }
}
